/*
 * Turns the compressed text of a direction into a polyline of one path with optional z and m, and
 * compares such texts. extractInt() reads one number and moves a cursor, Compressed_section sums
 * the numbers of one section, and decompress_path() starts each further section where the one
 * before it ended. A fault in a section that is read gives up the whole line, so no partial path
 * comes back.
 */
#include "runtime_qt/dk/model/compressed_geometry.h"

#include "core/geometry/model/polyline.h"

namespace VorlRuntimeQt {
namespace {

constexpr int compressed_z_flag = 1;
constexpr int compressed_m_flag = 2;

// 0 for the older form, and for a text that breaks off before them.
int compressed_flags(const QString& text) {
    int cursor = 0;
    // A zero multiplier is refused in the older form, so a leading zero can mark the newer one.
    // The version is read here only to get past it.
    if (DKUtil::extractInt(text, cursor) != 0 || !DKUtil::extractInt(text, cursor))
        return 0;
    return DKUtil::extractInt(text, cursor).value_or(0);
}

// A section is a multiplier and then differences. Their sums wrap at 32 bits, as the writer's did.
class Compressed_section {
public:
    // Members are initialized in the order of their declaration, so cursor_ must stay declared
    // before multiplier_, whose reading moves it. A missing or zero multiplier makes the section
    // unsound, which keeps next() from dividing by zero.
    Compressed_section(QStringView text, int start)
        : text_(text), cursor_(start), multiplier_(DKUtil::extractInt(text, cursor_).value_or(0)),
          is_sound_(multiplier_ != 0) {}

    bool is_sound() const { return is_sound_; }
    int cursor() const { return cursor_; }

    // Once a read fails, the section stays unsound and gives 0. In "+a+k-a+a+a" the multiplier is
    // 10, and the differences 20, -10, 10 and 10 add up to the vertices (2, -1) and (3, 0).
    double next(quint32& sum) {
        const std::optional<qint32> difference = DKUtil::extractInt(text_, cursor_);
        is_sound_ = is_sound_ && difference;
        sum += quint32(difference.value_or(0));
        return is_sound_ ? qint32(sum) / double(multiplier_) : 0;
    }

private:
    QStringView text_;
    int cursor_;
    qint32 multiplier_;
    bool is_sound_;
};

// Null for a malformed text, and for one without vertices.
std::shared_ptr<Core_geometry::Polyline> decompress_path(const QString& text) {
    int start = 0;
    int flags = 0;
    if (DKUtil::extractInt(text, start) != 0) {
        // The number just read was the multiplier, which the section has to read itself.
        start = 0;
    } else {
        const bool is_known_version = DKUtil::extractInt(text, start) == 1;
        flags = DKUtil::extractInt(text, start).value_or(-1);
        if (!is_known_version || flags < 0 || flags > (compressed_z_flag | compressed_m_flag))
            return nullptr;
    }

    // Without a bar the end is -1, so the loop below reads nothing and the line is refused.
    int end = flags == 0 ? text.size() : text.indexOf('|');
    Compressed_section positions(text, start);
    std::vector<Core_geometry::Point_2D> vertices;
    // Braces evaluate x before y. A last x without its y makes the section unsound.
    for (quint32 x = 0, y = 0; positions.is_sound() && positions.cursor() < end;)
        vertices.push_back({positions.next(x), positions.next(y)});
    if (!positions.is_sound() || vertices.empty())
        return nullptr;

    const auto line = std::make_shared<Core_geometry::Polyline>();
    line->add_path(vertices);
    // The order matters: z comes before m in the text. With the m flag alone, the first section
    // behind a bar is m.
    for (const auto& [flag, semantics] : {std::pair(compressed_z_flag, Core_geometry::Semantics::Z),
                                          {compressed_m_flag, Core_geometry::Semantics::M}}) {
        if (!(flags & flag))
            continue;
        if (end < 0)
            return nullptr;
        Compressed_section values(text, end + 1);
        line->add_attribute(semantics);
        quint32 sum = 0;
        for (std::int64_t i = 0; i < std::ssize(vertices); ++i)
            line->set_attribute(semantics, i, 0, values.next(sum));
        if (!values.is_sound())
            return nullptr;
        end = text.indexOf('|', values.cursor());
    }
    return line;
}

} // namespace

Polyline DKUtil::decompressGeometry(const QString& text, const SpatialReference& reference) {
    const auto line = decompress_path(text);
    return line ? Polyline(Geometry_impl::create(line, reference)) : Polyline();
}

// Digits are 0 to 9 and a to v, so "-1a" is -(1 * 32 + 10) = -42. Unsigned arithmetic lets a long
// number wrap instead of overflowing.
std::optional<qint32> DKUtil::extractInt(QStringView text, int& cursor) {
    if (cursor < 0 || cursor >= text.size() || (text[cursor] != u'+' && text[cursor] != u'-'))
        return std::nullopt;
    quint32 value = 0;
    int end = cursor + 1;
    for (; end < text.size(); ++end) {
        const char16_t unit = text[end].unicode();
        if (unit >= u'0' && unit <= u'9')
            value = value * 32 + (unit - u'0');
        else if (unit >= u'a' && unit <= u'v')
            value = value * 32 + (unit - u'a' + 10);
        else if (unit == u'+' || unit == u'-' || unit == u'|')
            break;
        else
            return std::nullopt;
    }
    if (end == cursor + 1)
        return std::nullopt;
    // The cursor moves only here, after all checks; exchange() hands back the place of the sign.
    return qint32(text[std::exchange(cursor, end)] == u'-' ? 0 - value : value);
}

bool DKUtil::isPost93CompressedGeometry(const QString& text) {
    int cursor = 0;
    return extractInt(text, cursor) == 0;
}

bool DKUtil::isZAwareCompressedGeometry(const QString& text) {
    return compressed_flags(text) & compressed_z_flag;
}

bool DKUtil::isMAwareCompressedGeometry(const QString& text) {
    return compressed_flags(text) & compressed_m_flag;
}

bool DKUtil::checkCompressedGeometriesEquality(const QString& first, const QString& second,
                                               const SpatialReference& reference) {
    return isZAwareCompressedGeometry(first) == isZAwareCompressedGeometry(second) &&
           isMAwareCompressedGeometry(first) == isMAwareCompressedGeometry(second) &&
           decompressGeometry(first, reference) == decompressGeometry(second, reference);
}

} // namespace VorlRuntimeQt

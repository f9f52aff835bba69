/*
 * Reads and writes the JSON that says how a layer is drawn, and saves what it can of faulty
 * symbols. Reading a drawing info settles the opacity, builds the labeling infos anew and hands
 * the renderer to renderer_or_plain, which tries the JSON as it came before one with mended
 * symbols. Label symbols go through the same fallback by way of their codec. A labeling info is
 * read and written through one table of keys, so both directions agree. Renderers and labeling
 * infos are held by QPointer: one that is deleted elsewhere turns null here and is left out of the
 * JSON.
 */
#include "runtime_qt/services/dynamic_layers/drawing_info.h"

#include "core/map_renderer/renderers/kept_classes.h"
#include "runtime_qt/core/failure_texts.h"

#include <QDebug>

#include <cmath>

namespace VorlRuntimeQt {

namespace {

// One table serves both directions, from text to placement and back. It is static, so it is built
// on the first call and shared from then on.
const Literals<LabelPlacement>& label_placement_literals() {
    static const Literals<LabelPlacement> literals{
        LabelPlacementUnknown,
        {
            {LabelPlacementPointAboveCenter, "vorlServerPointLabelPlacementAboveCenter"},
            {LabelPlacementPointAboveLeft, "vorlServerPointLabelPlacementAboveLeft"},
            {LabelPlacementPointAboveRight, "vorlServerPointLabelPlacementAboveRight"},
            {LabelPlacementPointBelowCenter, "vorlServerPointLabelPlacementBelowCenter"},
            {LabelPlacementPointBelowLeft, "vorlServerPointLabelPlacementBelowLeft"},
            {LabelPlacementPointBelowRight, "vorlServerPointLabelPlacementBelowRight"},
            {LabelPlacementPointCenterCenter, "vorlServerPointLabelPlacementCenterCenter"},
            {LabelPlacementPointCenterLeft, "vorlServerPointLabelPlacementCenterLeft"},
            {LabelPlacementPointCenterRight, "vorlServerPointLabelPlacementCenterRight"},
            {LabelPlacementLineAboveAfter, "vorlServerLinePlacementAboveAfter"},
            {LabelPlacementLineAboveAlong, "vorlServerLinePlacementAboveAlong"},
            {LabelPlacementLineAboveBefore, "vorlServerLinePlacementAboveBefore"},
            {LabelPlacementLineAboveStart, "vorlServerLinePlacementAboveStart"},
            {LabelPlacementLineAboveEnd, "vorlServerLinePlacementAboveEnd"},
            {LabelPlacementLineBelowAfter, "vorlServerLinePlacementBelowAfter"},
            {LabelPlacementLineBelowAlong, "vorlServerLinePlacementBelowAlong"},
            {LabelPlacementLineBelowBefore, "vorlServerLinePlacementBelowBefore"},
            {LabelPlacementLineBelowStart, "vorlServerLinePlacementBelowStart"},
            {LabelPlacementLineBelowEnd, "vorlServerLinePlacementBelowEnd"},
            {LabelPlacementLineCenterAfter, "vorlServerLinePlacementCenterAfter"},
            {LabelPlacementLineCenterAlong, "vorlServerLinePlacementCenterAlong"},
            {LabelPlacementLineCenterBefore, "vorlServerLinePlacementCenterBefore"},
            {LabelPlacementLineCenterStart, "vorlServerLinePlacementCenterStart"},
            {LabelPlacementLineCenterEnd, "vorlServerLinePlacementCenterEnd"},
            {LabelPlacementPolygonAboveCenter, "vorlServerPolygonPlacementAlwaysHorizontal"},
        }};
    return literals;
}

struct Label_placement_codec {
    static LabelPlacement read(const QVariant& json) {
        return LabelingInfo::labelPlacementFromString(json.toString());
    }
    static QVariant write(LabelPlacement placement) {
        return LabelingInfo::labelPlacementToString(placement);
    }
};

// Nothing if the core refuses it.
std::optional<Symbol> symbol_if_readable(const QVariantMap& json) {
    // The exception ends here as a warning and an empty optional, so that the caller can try again
    // with simpler JSON.
    try {
        return Symbol::symbolFromVariantMap(json);
    } catch (const std::exception&) {
        qWarning() << "A symbol of a layer's drawing info cannot be read:"
                   << message_of_current_exception();
        return std::nullopt;
    }
}

QVariantMap without_styles(QVariantMap symbol) {
    symbol.remove("style");
    // An outline can carry a faulty style of its own, so it is stripped in the same way, however
    // deep outlines nest. Where there is none, no empty outline is added.
    if (const QVariantMap outline = symbol.value("outline").toMap(); !outline.isEmpty())
        symbol["outline"] = without_styles(outline);
    return symbol;
}

// An unknown style is the usual fault, and need not cost the symbol its colour and size.
Symbol symbol_or_plain(const QVariantMap& json) {
    // The attempts give up more and more: the JSON as it is, then without its styles, then its
    // type alone. Each failure logs its own warning, so a symbol that fails them all leaves three.
    for (const QVariantMap& attempt :
         {json, without_styles(json), QVariantMap{{"type", json["type"]}}}) {
        if (const std::optional<Symbol> symbol = symbol_if_readable(attempt))
            return *symbol;
    }
    return {};
}

struct Label_symbol_codec {
    static Symbol read(const QVariant& json) { return symbol_or_plain(json.toMap()); }
    static QVariant write(const Symbol& symbol) { return symbol.toVariantMap(); }
};

// `json` is a renderer or one of its classes.
QVariantMap with_readable_symbols(QVariantMap json) {
    for (auto member = json.begin(); member != json.end(); ++member) {
        if (member.key() == "symbol" || member.key() == "defaultSymbol") {
            // A null symbol would wipe out the entry, so the original JSON stays in that case and
            // the renderer may still fail on it.
            if (const Symbol symbol = symbol_or_plain(member->toMap()); !symbol.isNull())
                *member = symbol.toVariantMap();
        } else if (member.key() == "uniqueValueInfos" || member.key() == "classBreakInfos") {
            // With one that tells the renderer that there are more than it keeps.
            QVariantList classes =
                member->toList().mid(0, int(Core_renderer::Kept_classes::most) + 1);
            // Classes carry symbols of their own, so they go through this same function. The list
            // was cut first to spare work on classes that are not kept: with a limit of 10, a list
            // of 50 would shrink to 11.
            for (QVariant& element : classes)
                element = with_readable_symbols(element.toMap());
            *member = classes;
        }
    }
    return json;
}

// Null if not even plain symbols make it readable.
Renderer* renderer_or_plain(const QVariantMap& json, QObject* parent) {
    // The first pass takes the JSON untouched, so a readable renderer loses nothing to the
    // mending. Its failure is not logged because a second pass follows; a failure of that one is
    // logged and ends in null.
    for (const bool mended : {false, true}) {
        try {
            return Renderer::createFromVariantMap(mended ? with_readable_symbols(json) : json,
                                                  parent);
        } catch (const std::exception&) {
            if (mended)
                qWarning() << "The renderer of a layer cannot be read:"
                           << message_of_current_exception();
        }
    }
    return nullptr;
}

// Dividing by -100.0 keeps the sum in floating point: 25 gives -0.25 + 1 = 0.75.
float opacity_of_transparency(int percent) {
    return float(percent / -100.0 + 1);
}

} // namespace

// A row ties a JSON key to a field, with a codec where the value needs converting. A field added
// to Values without a row here would still be copied by clone but would be missing from the JSON.
const Record<LabelingInfo::Values>& LabelingInfo::Values::record() {
    static const Record<Values> rows{
        {"labelPlacement", &Values::placement, Label_placement_codec()},
        {"labelExpression", &Values::expression},
        {"useCodedValues", &Values::useCodedValues},
        {"symbol", &Values::symbol, Label_symbol_codec()},
        {"minScale", &Values::minScale},
        {"maxScale", &Values::maxScale},
        {"where", &Values::where},
    };
    return rows;
}

LabelingInfo* LabelingInfo::clone(QObject* parent) const {
    auto* const copy = new LabelingInfo(parent);
    // The fields sit in one struct, so this single assignment also covers those added later.
    copy->values_ = values_;
    return copy;
}

void LabelingInfo::fromVariantMap(const QVariantMap& json) {
    Values::record().read(values_, json);
}

QVariantMap LabelingInfo::toVariantMap() const {
    return Values::record().write(values_);
}

LabelPlacement LabelingInfo::labelPlacementFromString(const QString& literal) {
    return label_placement_literals().value(literal);
}

QString LabelingInfo::labelPlacementToString(LabelPlacement placement) {
    return label_placement_literals().text(placement, "default");
}

DrawingInfo* DrawingInfo::clone(QObject* parent) const {
    // The copy starts without a renderer because the cloned one is to be its child, and for that
    // the copy must exist first. The labeling infos get the copy as their parent too, so they are
    // deleted with it.
    auto* const copy = new DrawingInfo(nullptr, opacity_, parent);
    copy->scaleSymbols_ = scaleSymbols_;
    copy->showLabels_ = showLabels_;
    copy->renderer_ = copy->cloneAsChild(renderer());
    for (const LabelingInfo* const info : labelingInfo())
        copy->labelingInfos_.append(info->clone(copy));
    return copy;
}

QList<LabelingInfo*> DrawingInfo::labelingInfo() const {
    // Entries whose info has been deleted are null. They are dropped from the returned list, while
    // the stored one keeps them.
    QList<LabelingInfo*> present(labelingInfos_.begin(), labelingInfos_.end());
    present.removeAll(nullptr);
    return present;
}

void DrawingInfo::setLabelingInfo(const QList<LabelingInfo*>& infos) {
    // This stores guarded pointers and leaves the parents of the infos as they are. The infos of
    // the former list are let go, not deleted.
    labelingInfos_ = {infos.begin(), infos.end()};
}

void DrawingInfo::setOpacity(float opacity) {
    // NaN fails both comparisons, so it is ignored like a number out of range.
    if (opacity >= 0 && opacity <= 1)
        opacity_ = opacity;
}

int DrawingInfo::transparency() const {
    // The result is truncated, not rounded: 0.8 is held as a float slightly above 0.8, which makes
    // 19.9999988 and so 19. NaN and values too large for an int give 0, since converting them
    // would be undefined.
    const double percent = (1.0 - opacity_) * 100;
    return std::abs(percent) < INT_MAX ? int(percent) : 0;
}

void DrawingInfo::setTransparency(int percent) {
    // A percentage of 150 becomes an opacity of -0.5, which setOpacity ignores, so the old value
    // stays.
    setOpacity(opacity_of_transparency(percent));
}

// The transparency counts. It is cut to a whole number, though, and would fall with every round of
// writing and reading: an opacity that says the same is the more exact of the two.
void DrawingInfo::readOpacity(const QVariantMap& json) {
    const bool has_opacity = json.contains("opacity");
    if (has_opacity)
        opacity_ = json["opacity"].toFloat();
    if (!json.contains("transparency"))
        return;
    const int percent = json["transparency"].toInt();
    // With opacity 0.8 and transparency 19 the difference is just under 1, so 0.8 stays. With
    // opacity 0.5 and transparency 20 it is 30, so the opacity becomes 0.8. The test is negated so
    // that a NaN opacity gives way to the transparency too.
    if (!has_opacity || !(std::abs((1.0 - opacity_) * 100 - percent) <= 1))
        opacity_ = opacity_of_transparency(percent);
}

void DrawingInfo::fromVariantMap(const QVariantMap& json) {
    // A missing flag reads as false, even showLabels, which is true in a new object.
    showLabels_ = json["showLabels"].toBool();
    scaleSymbols_ = json["scaleSymbols"].toBool();
    readOpacity(json);
    // JSON without labeling infos leaves the list empty, unlike the opacity and the renderer,
    // which stay.
    labelingInfos_.clear();
    for (const QVariant& element : json["labelingInfo"].toList())
        labelingInfos_.append(readChild<LabelingInfo>(element.toMap()));
    // A renderer that is present but unreadable even when mended sets the pointer to null, so the
    // previous one does not stay in use.
    if (const QVariantMap renderer = json["renderer"].toMap(); !renderer.isEmpty())
        renderer_ = renderer_or_plain(renderer, this);
}

QVariantMap DrawingInfo::toVariantMap() const {
    // The opacity is written in both forms, so that readOpacity can recover the exact value from
    // the pair.
    QVariantMap json{{"showLabels", showLabels_},
                     {"scaleSymbols", scaleSymbols_},
                     {"transparency", transparency()},
                     {"opacity", opacity_}};
    QVariantList labels;
    for (const LabelingInfo* const info : labelingInfo())
        labels.append(info->toVariantMap());
    if (!labels.isEmpty())
        json["labelingInfo"] = labels;
    if (renderer_)
        json["renderer"] = renderer_->toVariantMap();
    return json;
}

} // namespace VorlRuntimeQt

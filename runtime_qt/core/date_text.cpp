/*
 * Reads a text as a moment by trying one form after another: a day alone, a date with a time, a
 * time that the clock skips, and last a plain number. The first that fits wins, so the order
 * decides what a run of digits means.
 */
#include "runtime_qt/core/date_text.h"

#include "core/common/local_days.h"

#include <QDateTime>
#include <QRegularExpression>

namespace VorlRuntimeQt {

namespace {

constexpr int fewest_digits = 9;

// Qt knows only the form with separators.
QString with_separators(const QString& text) {
    static const QRegularExpression basic(
        QStringLiteral("^(\\d{4})(\\d\\d)(\\d\\d)(?:T?(\\d\\d)(\\d\\d)(\\d\\d))?$"));
    const QRegularExpressionMatch found = basic.match(text);
    if (!found.hasMatch())
        return text;
    // Groups that matched nothing at the end are left out of the list: "20260517" gives three
    // parts, "20260517T083000" six.
    const QStringList parts = found.capturedTexts().mid(1);
    const QString day = parts.mid(0, 3).join('-');
    return parts.size() > 3 ? day + 'T' + parts.mid(3).join(':') : day;
}

} // namespace

std::optional<qint64> moment_in_text(const QString& text) {
    const QString trimmed = text.trimmed(), iso = with_separators(trimmed);
    // Without the check of the length, a text with a time could pass for its day alone.
    constexpr int size_of_day = 10;
    if (const QDate day = QDate::fromString(iso, Qt::ISODate);
        day.isValid() && iso.size() == size_of_day)
        return Vorl_runtimecore::Common::start_of_local_day(
                   std::chrono::sys_days() + std::chrono::days(QDate(1970, 1, 1).daysTo(day)))
            .to_unix_milliseconds();
    const QDateTime time = QDateTime::fromString(iso, Qt::ISODateWithMs);
    if (time.isValid())
        return time.toMSecsSinceEpoch();
    if (time.date().isValid() && time.time().isValid()) { // the clock leaps over it
        // The day before still has the offset from before the leap. With +1:00, 0:30 is 23:30 UTC,
        // which the clock shows as 1:30 at +2:00.
        const int offset = QDateTime(time.date().addDays(-1), time.time()).offsetFromUtc();
        return QDateTime(time.date(), time.time(), Qt::OffsetFromUTC, offset).toMSecsSinceEpoch();
    }
    bool is_number = false;
    const qint64 number = trimmed.toLongLong(&is_number);
    return is_number && trimmed.size() >= fewest_digits ? std::optional(number) : std::nullopt;
}

} // namespace VorlRuntimeQt

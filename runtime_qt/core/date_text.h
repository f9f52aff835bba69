#pragma once

#include <QString>

#include <optional>

namespace VorlRuntimeQt {

// The moment that a text names, in milliseconds since 1970; nothing if it names none. The text has
// a form of ISO 8601, such as "2026-05-17", "20260517" or "2026-05-17T08:30:00+02:00". A day is its
// first moment, and a time without an offset that of the device's clock. Where the clock leaps from
// 0:00 to 1:00, 0:30 counts as 1:30.
//
// The text may also be the number itself. One of less than nine digits, such as "2026", is none.
std::optional<qint64> moment_in_text(const QString& text);

} // namespace VorlRuntimeQt

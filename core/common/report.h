#pragma once

// An example:
//
//     // The Qt layers send these texts into the app's log.
//     report("%s has %d unreadable rows.", "trees.geodatabase", 3);

namespace Vorl_runtimecore::Common {

// Tells whoever reads the log of a trouble that no caller hears of. The text is one message,
// without a line break at its end. For any thread.
[[gnu::format(printf, 1, 2)]] void report(const char* format, ...);

// Takes the messages from now on, on the threads on which they arise. At first, and with null, they
// go to standard error.
void set_report_sink(void (*sink)(const char* text));

} // namespace Vorl_runtimecore::Common

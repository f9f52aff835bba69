#pragma once

#include <QNetworkRequest>
#include <QString>

// The secrets that requests have carried while a log was being written. Servers repeat them in
// plain sentences, paths and XML, where no name tells what they are, and the log hides them all the
// same.
//
// Every plugin has a copy of this code, and what they know is on the application object. For any
// thread, but `share`.
namespace SentSecrets {

// To be called by each plugin on the GUI thread, before it sends anything.
void share();

// From then on, until it is called with false as often, secrets are noted. Else noting costs
// nothing.
void setLogging(bool isLogging);

// What names tell to be secrets: in the URL, in the headers, and in a form or JSON that is no
// larger than this.
constexpr int largestForm = 1 << 16;
void note(const QNetworkRequest& request, const QByteArray& body = {});

// One without a name. Of a short text nobody could tell whether it is the secret or a word.
void note(const QString& secret);

// The text with "***" in place of each, also where it is encoded or cut short.
QString hiddenIn(QString text);

} // namespace SentSecrets

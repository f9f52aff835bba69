/*
 * Picks secrets out of requests by the names of query items, headers and JSON members, and later
 * replaces them in texts for the log. Each goes through `note`, which stores it in several
 * spellings, and `hiddenIn` cuts out whichever of them it meets. The list and the count of logs
 * are in one State behind the `state` pointer, which `share` turns to a common one. While
 * `logCount` is 0, nothing is noted.
 */
#include "utility_qt/sent_secrets.h"

#include "utility_qt/secret_utility.h"

#include <QCoreApplication>
#include <QJsonDocument>
#include <QJsonObject>

#include <algorithm>
#include <atomic>
#include <mutex>

namespace {

struct State {
    // Changed under the mutex but read without it in `note`, so that sending takes no lock while
    // nothing is logged.
    std::atomic<int> logCount = 0;
    std::mutex mutex;
    QStringList texts; // newest last, each in all its spellings
};

// Never destroyed: another thread may be sending at any time.
union Lasting {
    State own{};
    ~Lasting() {}
} lasting;

std::atomic<State*> state = &lasting.own;

constexpr int shortest = 6;

// As URLs, forms, HTML and JSON write it.
QStringList spellings(const QString& secret) {
    const QString encoded = QUrl::toPercentEncoding(secret);
    QUrl url;
    url.setQuery(encoded);
    const QString json = QJsonDocument(QJsonObject{{"", secret}}).toJson(QJsonDocument::Compact);
    QStringList all{secret,
                    encoded,
                    url.toString().mid(1), // as errors show it
                    QString(encoded).replace("%20", "+"),
                    QUrl::toPercentEncoding(encoded),
                    secret.toHtmlEscaped(),
                    json.mid(5, json.size() - 7)};
    all.removeDuplicates();
    return all;
}

// A long one may have been cut off, and no word begins like it.
QString without(const QString& secret, const QString& text) {
    // A secret of 15 characters has to appear whole, while of one of 20 the first 12 are enough.
    // The inner loop then hides as many more as agree, so a text cut after 14 loses all 14.
    const int known = secret.size() < 16 ? secret.size() : 12;
    const QString start = secret.left(known);
    QString hidden;
    int done = 0;
    for (int at; (at = text.indexOf(start, done, Qt::CaseInsensitive)) >= 0;) {
        hidden += text.midRef(done, at - done) + "***";
        done = at + known;
        for (int i = known; i < secret.size() && done < text.size() &&
                            text.at(done).toCaseFolded() == secret.at(i).toCaseFolded();
             ++i)
            ++done;
    }
    return done == 0 ? text : hidden + text.midRef(done);
}

void noteInQuery(const QString& query) {
    if (SecretUtility::masked(query) == query)
        return;
    for (const QString& item : query.split('&')) {
        if (!SecretUtility::masked(item).endsWith("=***"))
            continue;
        // All after the first "=" is the value, so "t=ab==" gives "ab==". A plus stands for a
        // space, and decoding would leave it as it is.
        const QByteArray encoded = item.section('=', 1).replace('+', "%20").toUtf8();
        const QString value = QUrl::fromPercentEncoding(encoded);
        // A "key" or "code" may be any word.
        if (SecretUtility::isSecretName(item.section('=', 0, 0)) ||
            std::ranges::any_of(value, [](QChar c) { return c.isDigit(); }))
            SentSecrets::note(value);
    }
}

void noteInJson(const QString& name, const QVariant& value) {
    const QVariantMap map = value.toMap();
    for (auto member = map.begin(); member != map.end(); ++member)
        noteInJson(member.key(), *member);
    for (const QVariant& element :
         value.userType() == QMetaType::QVariantList ? value.toList() : QVariantList())
        noteInJson(name, element);
    if (SecretUtility::isSecretName(name))
        SentSecrets::note(value.toString());
}

} // namespace

void SentSecrets::share() {
    constexpr char property[] = "Kartix.sentSecrets";
    // The first plugin publishes its own State, and later ones switch to that. Looking and setting
    // are two steps without a lock, so they need to stay on one thread.
    if (void* const known = QCoreApplication::instance()->property(property).value<void*>())
        state = static_cast<State*>(known);
    else
        QCoreApplication::instance()->setProperty(property, QVariant::fromValue<void*>(state));
}

void SentSecrets::setLogging(bool isLogging) {
    State& shared = *state;
    const std::scoped_lock lock(shared.mutex);
    shared.logCount += isLogging ? 1 : -1;
    // With two logs the count goes 1, 2, 1, 0, and the texts stay until the second one ends.
    if (shared.logCount == 0)
        shared.texts.clear();
}

void SentSecrets::note(const QString& secret) {
    constexpr int most = 200;
    State& shared = *state;
    if (shared.logCount == 0 || secret.size() < shortest)
        return;
    const std::scoped_lock lock(shared.mutex);
    if (shared.texts.contains(secret))
        return;
    shared.texts += spellings(secret);
    // The limit counts spellings, not secrets: 29 with seven spellings each already exceed it. The
    // oldest go first.
    while (shared.texts.size() > most)
        shared.texts.removeFirst();
}

void SentSecrets::note(const QNetworkRequest& request, const QByteArray& body) {
    if (state.load()->logCount == 0)
        return;
    const QUrl url = request.url();
    note(url.password(QUrl::FullyDecoded));
    noteInQuery(url.query(QUrl::FullyEncoded));
    // Of a header such as "Bearer abc123" only the last word is the secret.
    for (const QByteArray& name : request.rawHeaderList()) {
        if (SecretUtility::isSecretName(name))
            note(QString::fromUtf8(request.rawHeader(name)).section(' ', -1));
    }
    if (body.size() > largestForm)
        return;
    if (body.startsWith('{'))
        noteInJson({}, QJsonDocument::fromJson(body).toVariant());
    else
        noteInQuery(QString::fromUtf8(body));
}

QString SentSecrets::hiddenIn(QString text) {
    State& shared = *state;
    const std::scoped_lock lock(shared.mutex);
    for (const QString& secret : shared.texts)
        text = without(secret, text);
    return text;
}

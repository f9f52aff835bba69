#include "utility_qt/secret_utility.h"

#include <QJSValue>
#include <QRegularExpression>

#include <mutex>
#include <shared_mutex>

namespace {

struct Patterns {
    // `start` may hold options.
    explicit Patterns(const QString& start = {}) : m_start(start) {}

    const QString m_start;
    const QString m_secretName = R"([\w.-]*(?:token|password|passwd|pwd|secret|credential|cookie|)"
                                 R"(authorization(?:_?code)?|(?:api|subscription|access)[_-]?key))";
    // In a query. Anywhere else a "code" is the number of an error, and a "key" that of an entry.
    const QString m_queryName = R"((?:code|key|sig|pass|[\w.-]*(?:signature|[_-]key)))";

    const QRegularExpression secretName = anyCase('^' + m_secretName + '$');
    const QRegularExpression parameter =
        anyCase(R"(((?<![\w.-]))" + m_secretName + R"((?:\[\w*\]|%5B\w*%5D)?=|(?:^|[?&;]))" +
                m_queryName + R"(=)[^&\s"]+)");
    // Of an address that is a parameter itself.
    const QRegularExpression encodedParameter =
        anyCase(R"(((?<![\w.-]))" + m_secretName + "|%(?:25)*(?:3F|26)" + m_queryName +
                R"()(%(?:25)*3D)(?:(?!%(?:25)*26)[^&\s"])+)");
    // Also in single quotes, and in JSON that is a text itself.
    const QRegularExpression member = anyCase(R"((((?:(?<!\\)\\++)?["']))" + m_secretName +
                                              R"(\2\s*:\s*\2)(?:(?!\2)(?:[^\\"']++|["']|\\.))++)");
    const QRegularExpression list =
        anyCase(R"((((?:(?<!\\)\\++)?["']))" + m_secretName + R"(\2\s*:\s*\[)[^][{}]++)");
    const QRegularExpression userInfo = anyCase(R"((://[^/:@\s]*:)[^/?\s]+(?=@))");
    const QRegularExpression header =
        anyCase(R"((\bauthorization\s*[:=]\s*(?:\w+\s+)?|\bbearer\s+)[\w.~+/=-]{8,})");
    const QRegularExpression wholeHeader =
        anyCase(R"((\bcookie\s*:\s*|\bauthorization\s*[:=]\s*digest\s+)[^\r\n]+)");
    // A word without a digit rather tells what is wrong with it.
    const QRegularExpression labelled =
        anyCase(R"(((?<![\w.-]))" + m_secretName + R"(\s*:\s*)(?=[^\s,;"']{0,99}\d)[^\s,;"']{6,})");
    const QRegularExpression element =
        anyCase("(<(?:\\w+:)?" + m_secretName + R"((?:\s[^<>]*)?>)[^<]++(?=</))");
    const QRegularExpression segment =
        anyCase("(/" + m_secretName + R"(/)(?=[^/?#\s"]{0,99}\d)[^/?#\s"]{6,})");

private:
    QRegularExpression anyCase(const QString& pattern) const {
        return QRegularExpression(m_start + pattern, QRegularExpression::CaseInsensitiveOption);
    }
};

// A process logs until its very end, while its static objects are destroyed. So these never are.
// But Qt can run compiled patterns only until its own static objects go. After that they are
// interpreted, which takes ten times as long.
class LastingPatterns {
public:
    static LastingPatterns& instance() {
        static auto* const lasting = new LastingPatterns;
        static const End end; // made after Qt's objects, and thus destroyed before them
        return *lasting;
    }

    template <class Use>
    auto use(Use use) {
        const std::shared_lock lock(m_mutex);
        return use(*m_patterns);
    }

private:
    struct End {
        ~End() {
            LastingPatterns& lasting = instance();
            const std::scoped_lock lock(lasting.m_mutex);
            lasting.m_patterns = &lasting.m_interpreted;
        }
    };

    LastingPatterns() { m_compiled.secretName.match("token"); } // makes Qt's objects

    const Patterns m_compiled;
    const Patterns m_interpreted{"(*NO_JIT)"};
    const Patterns* m_patterns = &m_compiled;
    std::shared_mutex m_mutex;
};

int portOf(const QUrl& url) {
    return url.port(url.scheme() == "https" ? 443 : 80);
}

} // namespace

bool SecretUtility::isSecretName(const QString& name) {
    return LastingPatterns::instance().use(
        [&](const Patterns& patterns) { return patterns.secretName.match(name).hasMatch(); });
}

QString SecretUtility::masked(const QString& text) {
    return LastingPatterns::instance().use([&](const Patterns& patterns) {
        return QString(text)
            .replace(patterns.wholeHeader, "\\1***")
            .replace(patterns.header, "\\1***")
            .replace(patterns.parameter, "\\1***")
            .replace(patterns.encodedParameter, "\\1\\2***")
            .replace(patterns.labelled, "\\1***")
            .replace(patterns.member, "\\1***")
            .replace(patterns.list, "\\1***")
            .replace(patterns.element, "\\1***")
            .replace(patterns.segment, "\\1***")
            .replace(patterns.userInfo, "\\1***");
    });
}

QString SecretUtility::masked(const QUrl& url) {
    return masked(url.toString(QUrl::FullyEncoded)); // a decoded blank would end a value early
}

QVariant SecretUtility::masked(const QString& name, const QVariant& value) {
    if (value.userType() == qMetaTypeId<QJSValue>())
        return masked(name, value.value<QJSValue>().toVariant());
    switch (value.userType()) {
    case QMetaType::QVariantMap:
    case QMetaType::QVariantHash: {
        QVariantMap map = value.toMap();
        for (auto entry = map.begin(); entry != map.end(); ++entry)
            *entry = masked(entry.key(), *entry);
        return map;
    }
    case QMetaType::QVariantList:
    case QMetaType::QStringList: {
        QVariantList list = value.toList();
        for (QVariant& element : list)
            element = masked(name, element);
        return list;
    }
    case QMetaType::QUrl:
        return masked(value.toUrl());
    case QMetaType::QString:
    case QMetaType::QByteArray: {
        const QString text = value.toString();
        return isSecretName(name) && !text.isEmpty() ? "***" : masked(text);
    }
    default:
        return isSecretName(name) && value.isValid() ? "***" : value;
    }
}

bool SecretUtility::mayReceiveSecretOf(const QUrl& target, const QUrl& owner) {
    if (target.host().isEmpty() || target.host() != owner.host())
        return false;
    if (target.scheme() == owner.scheme())
        return portOf(target) == portOf(owner);
    return owner.scheme() == "http" && portOf(owner) == 80 && target.scheme() == "https" &&
           portOf(target) == 443;
}

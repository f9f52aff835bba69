#include "utility_qt/secret_utility.h"

#include <QJSValue>
#include <QRegularExpression>

namespace {

const QString secretName = R"([\w.-]*(?:token|password|passwd|pwd|secret|credential|cookie|)"
                           R"(authorization(?:_?code)?|(?:api|subscription|access)[_-]?key))";
// In a query. Anywhere else a "code" is the number of an error, and a "key" that of an entry.
const QString queryName = R"((?:code|key|sig|pass|[\w.-]*(?:signature|[_-]key)))";

QRegularExpression anyCase(const QString& pattern) {
    return QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption);
}

int portOf(const QUrl& url) {
    return url.port(url.scheme() == "https" ? 443 : 80);
}

} // namespace

bool SecretUtility::isSecretName(const QString& name) {
    static const QRegularExpression pattern = anyCase('^' + secretName + '$');
    return pattern.match(name).hasMatch();
}

QString SecretUtility::masked(const QString& text) {
    static const QRegularExpression parameter =
        anyCase(R"(((?<![\w.-]))" + secretName + R"((?:\[\w*\]|%5B\w*%5D)?=|(?:^|[?&;]))" +
                queryName + R"(=)[^&\s"]+)");
    // Of an address that is a parameter itself.
    static const QRegularExpression encodedParameter =
        anyCase(R"(((?<![\w.-]))" + secretName + "|%(?:25)*(?:3F|26)" + queryName +
                R"()(%(?:25)*3D)(?:(?!%(?:25)*26)[^&\s"])+)");
    // Also in single quotes, and in JSON that is a text itself.
    static const QRegularExpression member =
        anyCase(R"((((?:(?<!\\)\\++)?["']))" + secretName +
                R"(\2\s*:\s*\2)(?:(?!\2)(?:[^\\"']++|["']|\\.))++)");
    static const QRegularExpression list =
        anyCase(R"((((?:(?<!\\)\\++)?["']))" + secretName + R"(\2\s*:\s*\[)[^][{}]++)");
    static const QRegularExpression userInfo(R"((://[^/:@\s]*:)[^/?\s]+(?=@))");
    static const QRegularExpression header =
        anyCase(R"((\bauthorization\s*:\s*(?:\w+\s+)?|\bbearer\s+)[\w.~+/=-]{8,})");
    static const QRegularExpression cookie = anyCase(R"((\bcookie\s*:\s*)[^\r\n]+)");
    // A word without a digit rather tells what is wrong with it.
    static const QRegularExpression labelled =
        anyCase(R"(((?<![\w.-]))" + secretName + R"(\s*:\s*)(?=[^\s,;"']{0,99}\d)[^\s,;"']{6,})");
    static const QRegularExpression element =
        anyCase("(<(?:\\w+:)?" + secretName + R"((?:\s[^<>]*)?>)[^<]++(?=</))");
    static const QRegularExpression segment =
        anyCase("(/" + secretName + R"(/)(?=[^/?#\s"]{0,99}\d)[^/?#\s"]{6,})");
    return QString(text)
        .replace(parameter, "\\1***")
        .replace(encodedParameter, "\\1\\2***")
        .replace(header, "\\1***")
        .replace(cookie, "\\1***")
        .replace(labelled, "\\1***")
        .replace(member, "\\1***")
        .replace(list, "\\1***")
        .replace(element, "\\1***")
        .replace(segment, "\\1***")
        .replace(userInfo, "\\1***");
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

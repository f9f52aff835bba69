#include "framework/network/ssl_error_list.h"

#include <QDateTime>

namespace {

using CertificateParty = QStringList (QSslCertificate::*)(QSslCertificate::SubjectInfo) const;

QVariantMap partyMap(const QSslCertificate& certificate, CertificateParty party) {
    using Certificate = QSslCertificate;
    constexpr std::pair<const char*, Certificate::SubjectInfo> attributes[] = {
        {"O", Certificate::Organization},
        {"CN", Certificate::CommonName},
        {"L", Certificate::LocalityName},
        {"OU", Certificate::OrganizationalUnitName},
        {"C", Certificate::CountryName},
        {"ST", Certificate::StateOrProvinceName},
        {"DQ", Certificate::DistinguishedNameQualifier},
        {"SN", Certificate::SerialNumber},
        {"EM", Certificate::EmailAddress}};
    QVariantMap map;
    for (const auto& [key, attribute] : attributes)
        if (const QStringList values = (certificate.*party)(attribute); !values.isEmpty())
            map[key] = values;
    return map;
}

QVariantMap certificateMap(const QSslCertificate& certificate) {
    return {{"effectiveDate", certificate.effectiveDate()},
            {"expiryDate", certificate.expiryDate()},
            {"isBlacklisted", certificate.isBlacklisted()},
            {"isNull", certificate.isNull()},
            {"isSelfSigned", certificate.isSelfSigned()},
            {"text", certificate.toText()},
            {"subject", partyMap(certificate, &QSslCertificate::subjectInfo)},
            {"issuer", partyMap(certificate, &QSslCertificate::issuerInfo)}};
}

} // namespace

QVariantList sslErrorList(const QList<QSslError>& errors) {
    QVariantList list;
    for (const QSslError& error : errors)
        list += QVariantMap{{"certificate", certificateMap(error.certificate())},
                            {"error", int(error.error())},
                            {"errorString", error.errorString()}};
    return list;
}

/*
 * Lets QML tests drive a FeatureService, which is started when it is first needed. Names from the
 * script are turned into enumerators, and rows and requests into lists of maps that JavaScript can
 * read. Calls that may throw go through withScriptErrors, so that the error reaches the script.
 */
#include "testing/qml_runner/qml_feature_service.h"

#include "testing/qml_runner/qml_scripted_server.h"
#include "testing/qml_runner/script_errors.h"

#include <QMetaEnum>

#include <stdexcept>

namespace Testing {
namespace {

// The enumerator that stands where `name` does in `names`.
template <class Enum>
Enum enumeratorNamed(const QString& name, const QStringList& names) {
    if (!names.contains(name))
        throw std::invalid_argument((name + " is none of " + names.join(", ")).toStdString());
    // The position becomes the value, so `names` must list the enumerators in order, from 0 and
    // without gaps: "CutBody", third in the list of troubles below, becomes 2.
    return Enum(names.indexOf(name));
}

// Taken from the meta-object, so a new kind of request needs no change here.
QStringList requestNames() {
    const QMetaEnum kinds = QMetaEnum::fromType<FeatureService::Request>();
    QStringList names;
    for (int i = 0; i < kinds.keyCount(); ++i)
        names.append(kinds.key(i));
    return names;
}

FeatureService::Request requestNamed(const QString& name) {
    return enumeratorNamed<FeatureService::Request>(name, requestNames());
}

QVariantList scriptRows(const QList<FeatureService::Row>& rows) {
    QVariantList list;
    // A copy, because the values are changed for the script.
    for (FeatureService::Row row : rows) {
        for (QVariant& value : row) {
            // An invalid QVariant would reach the script as undefined; a null pointer arrives as
            // null.
            if (!value.isValid())
                value = QVariant::fromValue(nullptr);
        }
        if (row.contains("DATA"))
            row["text"] = QString::fromUtf8(row["DATA"].toByteArray());
        list.append(row);
    }
    return list;
}

} // namespace

FeatureService& QmlFeatureService::service() {
    // `secure` counts only at this moment; a later change takes effect after reset().
    if (!m_service)
        m_service.emplace(m_secure ? ScriptedServer::Scheme::Https : ScriptedServer::Scheme::Http);
    return *m_service;
}

QString QmlFeatureService::url(int layer) {
    // Any negative layer stands for the service itself.
    return layer < 0 ? service().url() : service().url(layer);
}

QVariantList QmlFeatureService::rows(int layer, const QString& where) {
    return withScriptErrors(this, [&] { return scriptRows(service().rows(layer, where)); });
}

QVariantList QmlFeatureService::attachments(const QString& where) {
    return withScriptErrors(this, [&] { return scriptRows(service().attachments(where)); });
}

QString QmlFeatureService::edit(int layer, const QVariantMap& row) {
    return withScriptErrors(this, [&] { return service().edit(layer, row); });
}

QString QmlFeatureService::editAttachment(const QVariantMap& attachment) {
    return withScriptErrors(this, [&] { return service().editAttachment(attachment); });
}

void QmlFeatureService::remove(int layer, const QString& globalId) {
    withScriptErrors(this, [&] { service().remove(layer, globalId); });
}

void QmlFeatureService::removeAttachment(const QString& globalId) {
    withScriptErrors(this, [&] { service().removeAttachment(globalId); });
}

void QmlFeatureService::refuseRows(const QVariantMap& values) {
    // The values are captured by copy, because the service keeps the function after this call has
    // returned.
    service().refuseRows([values](const FeatureService::Row& row) {
        const QStringList names = values.keys();
        // all_of is true for an empty list and would refuse every row, hence the check before it.
        // A row that lacks one of the columns is not refused.
        return !names.isEmpty() && std::ranges::all_of(names, [&](const QString& name) {
            return row.contains(name) && row[name] == values[name];
        });
    });
}

void QmlFeatureService::troubleNext(const QString& request, const QString& trouble,
                                    const QString& moment, int times) {
    using Trouble = FeatureService::Trouble;
    withScriptErrors(this, [&] {
        // These lists must follow the order of the enumerators in FeatureService::Trouble, since
        // only the position counts.
        const auto kind = enumeratorNamed<Trouble::Kind>(
            trouble, {"None", "Cut", "CutBody", "HalveBody", "Stall", "Hold", "Refuse", "Forbid",
                      "Busy", "PutOff", "LoginPage"});
        const auto when = enumeratorNamed<Trouble::Moment>(moment, {"Before", "After"});
        service().troubleNext(requestNamed(request), {kind, when}, times);
    });
}

QStringList QmlFeatureService::log() {
    const QStringList names = requestNames();
    QStringList kinds;
    // The reverse of requestNamed(), under the same rule that the values run from 0 without gaps.
    for (const FeatureService::Request kind : service().log())
        kinds.append(names[int(kind)]);
    return kinds;
}

QVariantList QmlFeatureService::requests(const QString& request) {
    return withScriptErrors(this, [&] {
        QVariantList list;
        // An unknown name throws before the list is filled, so a misspelt request does not pass
        // for one that never came.
        for (const HttpRequest& each : service().requests(requestNamed(request)))
            list.append(toVariantMap(each));
        return list;
    });
}

} // namespace Testing

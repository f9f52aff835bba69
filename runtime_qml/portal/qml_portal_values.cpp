#include "runtime_qml/portal/qml_content_infos.h"
#include "runtime_qml/portal/qml_portal.h"
#include "utility_qt/file_utility.h"

void QmlPortalRestValue::clear() {
    const bool wasEmpty = isEmpty(); // the text may be that of an empty one
    const QString former = m_value->toString();
    m_value->clear();
    if (isEmpty() != wasEmpty || m_value->toString() != former)
        emitPropertiesChanged();
}

QmlPortalRestValue* QmlPortalRestValue::item(const QString& key) const {
    struct View {
        std::shared_ptr<Value> whole;
        Value member;
    };
    const auto view = std::make_shared<View>(View{m_value, m_value->item(key)});
    return newScriptObject<QmlPortalRestValue>(std::shared_ptr<Value>(view, &view->member));
}

QVariantMap QmlPortalRestValue::withoutToken(QVariantMap json) {
    for (auto member = json.begin(); member != json.end(); ++member) {
        if (member.key().endsWith("humbnailUrl")) {
            *member = member->toString().section('?', 0, 0);
        } else if (member->userType() == QMetaType::QVariantMap) {
            *member = withoutToken(member->toMap());
        } else if (member->userType() == QMetaType::QVariantList) {
            QVariantList list = member->toList();
            for (QVariant& element : list) {
                if (element.userType() == QMetaType::QVariantMap)
                    element = withoutToken(element.toMap());
            }
            *member = list;
        }
    }
    return json;
}

void QmlPortalRestValue::fromString(const QString& text) {
    if (text == m_value->toString())
        return;
    m_value->fromString(text);
    emitPropertiesChanged();
}

void QmlPortalRestValue::setJson(const QVariantMap& json) {
    m_value->fromVariantMap(json);
    emitPropertiesChanged();
}

void QmlPortalRestValue::emitAllChanged() {
    emit isEmptyChanged();
    emit toStringChanged();
    emit jsonChanged();
}

void QmlPortalRestValue::attachTo(QmlPortal* portal) {
    m_value->setPortal(portal ? portal->rtPortal().get() : nullptr);
    emitDerivedChanged();
}

QString QmlPortalRestValue::contentPathOf(const QUrl& url) {
    return url.isEmpty() ? QString() : FileUtility::resolvedPath(url);
}

void QmlPortalItemInfo::setExtent(QmlEnvelope* extent) {
    m_declared.note("extent", this, &QmlPortalItemInfo::setExtent, extent);
    const VorlRuntimeQt::Envelope envelope =
        extent ? extent->rtEnvelope() : VorlRuntimeQt::Envelope();
    if (readsAlike(envelope, rt().extent()))
        return;
    rt().setExtent(envelope);
    rt().setSpatialReference(envelope.spatialReference());
    emit extentChanged();
    emit spatialReferenceChanged();
    emitDerivedChanged();
}

void QmlPortalItemInfo::setSpatialReference(QmlSpatialReference* reference) {
    const bool given =
        acceptObject("spatialReference", &QmlPortalItemInfo::setSpatialReference, reference);
    const VorlRuntimeQt::SpatialReference former = rt().spatialReference();
    rt().setSpatialReference(given ? reference->rtSpatialReference()
                                   : VorlRuntimeQt::SpatialReference());
    if (rt().spatialReference() == former)
        return;
    emit spatialReferenceChanged();
    emitDerivedChanged();
}

// The members of the portal's records that are more than one read or write.

#include "runtime_qt/portal/requests/portal.h"
#include "runtime_qt/portal/values/content_infos.h"
#include "runtime_qt/portal/values/portal_parameters.h"
#include "runtime_qt/portal/values/rest_paths.h"

#include <QJsonDocument>

namespace VorlRuntimeQt {
namespace {

using namespace PortalConstants;

// Joins the owner's path, made by the Rest_paths function that is passed in, with the encoded name
// of the thumbnail.
QUrl thumbnail_url(const Portal* portal, const QString& owner, QString (*path_of)(const QString&),
                   const QString& name) {
    // An empty id would still give a path, one with a bare slash in its place, so the empty URL
    // has to be chosen here.
    if (!portal || owner.isEmpty() || name.isEmpty())
        return {};
    return portal->urlOf(Rest_paths::thumbnail(path_of(owner), name));
}

// Only the thumbnails of items are shown to those who have not signed in.
const Portal* if_signed_in(const Portal* portal) {
    // A missing portal and an empty token both come out as null, which thumbnail_url turns into an
    // empty URL.
    return portal && !portal->token().isEmpty() ? portal : nullptr;
}

} // namespace

void PortalItemInfo::setPortal(Portal* portal) {
    setThumbnailUrl(thumbnail_url(portal, itemId(), Rest_paths::item, thumbnail()));
}

// The token is looked at during the call, so a user that gets its portal before the sign-in has an
// empty URL until this is called again.
void PortalUserInfo::setPortal(Portal* portal) {
    setThumbnailUrl(thumbnail_url(if_signed_in(portal), username(), Rest_paths::user, thumbnail()));
}

void PortalGroupInfo::setPortal(Portal* portal) {
    setThumbnailUrl(thumbnail_url(if_signed_in(portal), groupId(), Rest_paths::group, thumbnail()));
}

void PortalInfo::setPortal(Portal* portal) {
    const auto url_of = [&](const QString& name) {
        return if_signed_in(portal) && !name.isEmpty() ? portal->urlOf(Rest_paths::resource(name))
                                                       : QUrl();
    };
    setThumbnailUrl(url_of(thumbnail()));
    setPortalThumbnailUrl(url_of(portalThumbnail()));
    // user() gives a copy, so the copy gets its URL and is then written back under KEY_USER;
    // without that step the change would be lost.
    PortalUserInfo signed_in = user();
    signed_in.setPortal(portal);
    item(KEY_USER) = signed_in;
}

SpatialReference PortalItemInfo::spatialReference() const {
    const auto own = SpatialReference::fromVariantMap(item(KEY_SPATIAL_REFERENCE).toVariantMap());
    return own.isEmpty() ? extent().spatialReference() : own;
}

void PortalItemInfo::setSpatialReference(const SpatialReference& value) {
    item(KEY_SPATIAL_REFERENCE).fromVariantMap(spatialReferenceToVariant(value).toMap());
}

// Any text but VAL_DESC, a missing one included, reads as ascending. The text is lowercased first,
// so VAL_DESC itself has to be in lower case.
PortalSortOrder PortalSearchParameters::sortOrder() const {
    return item(KEY_SORT_ORDER).toString().toLower() == VAL_DESC ? PortalSortOrderDescending
                                                                 : PortalSortOrderAscending;
}

void PortalSearchParameters::setSortOrder(PortalSortOrder value) {
    item(KEY_SORT_ORDER).fromString(value == PortalSortOrderDescending ? VAL_DESC : VAL_ASC);
}

// The record holds these parameters as JSON text, which is parsed anew on each call. Changes to
// the returned map reach the record only through setPublishParameters.
QVariantMap PortalPublishItemParameters::publishParameters() const {
    PortalRestValue parsed;
    parsed.fromJson(item(KEY_PUBLISH_PARAMETERS).toString());
    return parsed.toVariantMap();
}

void PortalPublishItemParameters::setPublishParameters(const QVariantMap& value) {
    item(KEY_PUBLISH_PARAMETERS).fromString(QJsonDocument::fromVariant(value).toJson());
}

} // namespace VorlRuntimeQt

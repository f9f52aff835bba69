#pragma once

#include "runtime_qt/portal/values/portal_constants.h"

#include <QUrl>

// These make the paths of a portal's resources, percent-encoded, from names that may be anything.
namespace VorlRuntimeQt::Rest_paths {

inline QString segment(const QString& name) {
    return u'/' + QString::fromLatin1(QUrl::toPercentEncoding(name, "@"));
}

// The name of a thumbnail or resource may have folders.
inline QString segments(const QString& names) {
    return u'/' + QString::fromLatin1(QUrl::toPercentEncoding(names, "@/"));
}

// No encoding keeps a server from taking ".." for the way up, nor some from taking "\" for "/".
inline bool leads_elsewhere(const QString& path) {
    const QStringList names = QString(path).replace("%5C", "/").split(u'/');
    return names.contains("..") || names.contains(".");
}

inline QString rest(const QString& below = {}) {
    return QString(PortalConstants::PATH_SHARING) + PortalConstants::PATH_REST + below;
}

inline QString community(const QString& below) {
    return rest(PortalConstants::PATH_COMMUNITY + below);
}

inline QString own_portal() {
    return rest(PortalConstants::PATH_PORTALS) + PortalConstants::PATH_SELF;
}

inline QString resource(const QString& key) {
    return own_portal() + PortalConstants::PATH_RESOURCES + segments(key);
}

inline QString item(const QString& id) {
    return rest(PortalConstants::PATH_CONTENT) + PortalConstants::PATH_ITEMS + segment(id);
}

inline QString user(const QString& name) {
    return community(PortalConstants::PATH_USERS + segment(name));
}

inline QString group(const QString& id) {
    return community(PortalConstants::PATH_GROUPS + segment(id));
}

inline QString thumbnail(const QString& owner_path, const QString& name) {
    return owner_path + PortalConstants::PATH_INFO + segments(name);
}

inline QString content_of(const QString& username, const QString& folder = {}) {
    return rest(PortalConstants::PATH_CONTENT) + PortalConstants::PATH_USERS + segment(username) +
           (folder.isEmpty() ? QString() : segment(folder));
}

} // namespace VorlRuntimeQt::Rest_paths

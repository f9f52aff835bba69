/*
 * Decides whether an app meets a set of criteria that are held as Qt properties. The constructor
 * and clear walk over those properties through the meta-object instead of naming them, so a new
 * one is covered as soon as it is declared with a notify signal. matches requires all its
 * conditions to hold together, while the entries within one list are alternatives.
 */
#include "framework/app/app_filter.h"

#include <QMetaProperty>

namespace {

std::vector<QMetaProperty> filterCriteria() {
    const QMetaObject& meta = AppFilter::staticMetaObject;
    std::vector<QMetaProperty> criteria;
    // Starting at propertyOffset leaves out inherited properties such as objectName, which clear
    // must not reset.
    for (int i = meta.propertyOffset(); i < meta.propertyCount(); ++i)
        criteria.push_back(meta.property(i));
    return criteria;
}

bool haveOneInCommon(const QStringList& some, const QStringList& others) {
    return std::ranges::any_of(
        some, [&](const QString& one) { return others.contains(one, Qt::CaseInsensitive); });
}

bool matchesList(const QStringList& values, const QStringList& wanted) {
    return wanted.isEmpty() || haveOneInCommon(values, wanted);
}

QStringList extractTags(const QString& text, QChar prefix) {
    QStringList tags;
    for (const QString& word : text.split(' '))
        if (word.size() > 1 && word.startsWith(prefix))
            tags += word.mid(1);
    return tags;
}

} // namespace

AppFilter::AppFilter(QObject* parent) : VelmoraObject(parent) {
    for (const QMetaProperty& criterion : filterCriteria())
        connect(this, criterion.notifySignal(), this,
                QMetaMethod::fromSignal(&AppFilter::filterChanged));
}

void AppFilter::clear() {
    // A fresh filter supplies the first values, so they are stated only in the member
    // initializers.
    const AppFilter initial;
    for (const QMetaProperty& criterion : filterCriteria())
        criterion.write(this, criterion.read(&initial));
}

bool AppFilter::matches(const AppInfo& app) const {
    // local and onlineOnly exclude each other, so with both set nothing matches.
    return (!m_local || app.isLocal()) && (!m_published || app.isPublished()) &&
           (!m_updateAvailable || app.isUpdateAvailable()) &&
           (!m_updatedLocally || app.isUpdatedLocally()) &&
           (!m_onlineOnly || (app.isPublished() && !app.isLocal())) && matchesTypes(app) &&
           matchesList({app.owner()}, m_owners) && matchesList({app.access()}, m_access) &&
           matchesText(app) && matchesList(app.tags(), m_tags);
}

bool AppFilter::matchesTypes(const AppInfo& app) const {
    const AppInfo::AppType type = app.type();
    // An unknown type is accepted only when m_types is 0, and then no known type is.
    return type == AppInfo::Unknown ? m_types == 0 : (m_types & type) != 0;
}

bool AppFilter::matchesText(const AppInfo& app) const {
    // Any one of these is enough: "#water @ann" also finds apps with that tag but another owner.
    return m_text.isEmpty() || app.title().contains(m_text, Qt::CaseInsensitive) ||
           haveOneInCommon(app.tags(), extractTags(m_text, '#')) ||
           haveOneInCommon({app.owner()}, extractTags(m_text, '@'));
}

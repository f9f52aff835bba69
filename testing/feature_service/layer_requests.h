#pragma once

// The requests that go to one layer. Each gives the JSON of its reply, or throws.

#include "testing/feature_service/row_store.h"
#include "testing/qt/http_request.h"

namespace Testing::Service {

QVariantMap query(RowStore& store, const Dataset& layer, const HttpRequest& request, int rowLimit);
QVariantMap queryRelated(RowStore& store, const Dataset& layer, const HttpRequest& request);
QVariantMap applyEdits(RowStore& store, const Dataset& layer, const HttpRequest& request,
                       bool keepsGlobalIds, const Row& stamps);

// An Attachments object stands for those of one feature.
class Attachments {
public:
    Attachments(RowStore& store, const Dataset& layer, qint64 featureId);

    Row get(const QString& id) const;
    QVariantMap infos() const;
    QVariantMap add(const HttpRequest& request) const;
    QVariantMap update(const HttpRequest& request) const;
    QVariantMap remove(const HttpRequest& request) const;

private:
    Row sentBy(const HttpRequest& request) const;

    RowStore& m_store;
    QString m_parent;
};

// The spatial reference that a parameter names by its id; the service's own if it is missing.
int wkidParameter(const HttpRequest& request, const QString& name);

} // namespace Testing::Service

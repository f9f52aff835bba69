#pragma once

#include "runtime_qt/portal/values/portal_constants.h"
#include "runtime_qt/portal/values/portal_rest_value.h"

namespace VorlRuntimeQt {

// Of each of these, only the members that have been set are sent.

// A PortalSearchParameters says what to search for, and which page; `start` counts from 1.
class PortalSearchParameters : public PortalRestValue {
public:
    QString query() const { return item(PortalConstants::KEY_Q).toString(); }
    void setQuery(const QString& value) { item(PortalConstants::KEY_Q).fromString(value); }
    int start() const {
        return item(PortalConstants::KEY_START).toInt(PortalConstants::DEFAULT_START);
    }
    void setStart(int value) { item(PortalConstants::KEY_START).fromInt(value); }
    int limit() const { return item(PortalConstants::KEY_NUM).toInt(PortalConstants::DEFAULT_NUM); }
    void setLimit(int value) { item(PortalConstants::KEY_NUM).fromInt(value); }
    QString sortField() const { return item(PortalConstants::KEY_SORT_FIELD).toString(); }
    void setSortField(const QString& value) {
        item(PortalConstants::KEY_SORT_FIELD).fromString(value);
    }
    PortalSortOrder sortOrder() const;
    void setSortOrder(PortalSortOrder value);
};

// A PortalShareItemParameters names those who may see an item.
class PortalShareItemParameters : public PortalRestValue {
public:
    bool everyone() const { return item(PortalConstants::KEY_EVERYONE).toBool(false); }
    void setEveryone(bool value) { item(PortalConstants::KEY_EVERYONE).fromBool(value); }
    QStringList groups() const { return item(PortalConstants::KEY_GROUPS).toStringList(); }
    void setGroups(const QStringList& value) {
        item(PortalConstants::KEY_GROUPS).fromStringList(value);
    }
    bool org() const { return item(PortalConstants::KEY_ORG).toBool(false); }
    void setOrg(bool value) { item(PortalConstants::KEY_ORG).fromBool(value); }
};

// A PortalAddResourceParameters describes a file or a text that a portal is to keep.
class PortalAddResourceParameters : public PortalRestValue {
public:
    QString file() const { return item(PortalConstants::KEY_FILE).toString(); }
    void setFile(const QString& value) { item(PortalConstants::KEY_FILE).fromString(value); }
    QString key() const { return item(PortalConstants::KEY_KEY).toString(); }
    void setKey(const QString& value) { item(PortalConstants::KEY_KEY).fromString(value); }
    QString text() const { return item(PortalConstants::KEY_TEXT).toString(); }
    void setText(const QString& value) { item(PortalConstants::KEY_TEXT).fromString(value); }
    QByteArray fileContentBytes() const { return item(PortalConstants::KEY_FILE).contentBytes(); }
    void setFileContentBytes(const QByteArray& value) {
        item(PortalConstants::KEY_FILE).setContentBytes(value);
    }
    QIODevice* fileContentDevice() const { return item(PortalConstants::KEY_FILE).contentDevice(); }
    void setFileContentDevice(QIODevice* value) {
        item(PortalConstants::KEY_FILE).setContentDevice(value);
    }
    QString fileContentPath() const { return item(PortalConstants::KEY_FILE).contentPath(); }
    void setFileContentPath(const QString& value) {
        item(PortalConstants::KEY_FILE).setContentPath(value);
    }
    QString fileContentText() const { return item(PortalConstants::KEY_FILE).contentText(); }
    void setFileContentText(const QString& value) {
        item(PortalConstants::KEY_FILE).setContentText(value);
    }
};

// A PortalAnalyzeParameters names the item that is to be analysed.
class PortalAnalyzeParameters : public PortalRestValue {
public:
    PortalFileType fileType() const { return item(PortalConstants::KEY_FILETYPE).toFileType(); }
    void setFileType(PortalFileType value) {
        item(PortalConstants::KEY_FILETYPE).fromFileType(value);
    }
    QString itemId() const { return item(PortalConstants::KEY_ITEMID).toString(); }
    void setItemId(const QString& value) { item(PortalConstants::KEY_ITEMID).fromString(value); }
};

// A PortalPublishItemParameters says which item is to become a service, and how.
class PortalPublishItemParameters : public PortalRestValue {
public:
    PortalFileType fileType() const { return item(PortalConstants::KEY_FILETYPE).toFileType(); }
    void setFileType(PortalFileType value) {
        item(PortalConstants::KEY_FILETYPE).fromFileType(value);
    }
    QString itemId() const { return item(PortalConstants::KEY_ITEM_ID).toString(); }
    void setItemId(const QString& value) { item(PortalConstants::KEY_ITEM_ID).fromString(value); }
    QString outputType() const { return item(PortalConstants::KEY_OUTPUT_TYPE).toString(); }
    void setOutputType(const QString& value) {
        item(PortalConstants::KEY_OUTPUT_TYPE).fromString(value);
    }
    QVariantMap publishParameters() const;
    void setPublishParameters(const QVariantMap& value);
};

} // namespace VorlRuntimeQt

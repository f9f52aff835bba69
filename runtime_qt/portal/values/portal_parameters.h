#pragma once

#include "runtime_qt/portal/values/portal_constants.h"
#include "runtime_qt/portal/values/portal_rest_value.h"

namespace VorlRuntimeQt {

// Of each of these, only the members that have been set are sent.

// A PortalSearchParameters says what to search for, and which page: `limit` is how many results it
// has at most, and `start` the number of the first, from 1. What has not been set reads as what the
// portal takes for it.
class PortalSearchParameters : public PortalRestValue {
public:
    PORTAL_MEMBER(String, query, setQuery, KEY_Q)
    PORTAL_MEMBER(Int, start, setStart, KEY_START, PortalConstants::DEFAULT_START)
    PORTAL_MEMBER(Int, limit, setLimit, KEY_NUM, PortalConstants::DEFAULT_NUM)
    PORTAL_MEMBER(String, sortField, setSortField, KEY_SORT_FIELD)
    PortalSortOrder sortOrder() const;
    void setSortOrder(PortalSortOrder value);
};

// A PortalShareItemParameters names those who may see an item.
class PortalShareItemParameters : public PortalRestValue {
public:
    PORTAL_MEMBER(Bool, everyone, setEveryone, KEY_EVERYONE, false)
    PORTAL_MEMBER(StringList, groups, setGroups, KEY_GROUPS)
    PORTAL_MEMBER(Bool, org, setOrg, KEY_ORG, false)
};

// A PortalAddResourceParameters describes a file or a text that a portal is to keep.
class PortalAddResourceParameters : public PortalRestValue {
public:
    PORTAL_MEMBER(String, file, setFile, KEY_FILE)
    PORTAL_MEMBER(String, key, setKey, KEY_KEY)
    PORTAL_MEMBER(String, text, setText, KEY_TEXT)
    PORTAL_CONTENT(fileContent, setFileContent, KEY_FILE)
    QString fileContentText() const { return item(PortalConstants::KEY_FILE).contentText(); }
    void setFileContentText(const QString& value) {
        item(PortalConstants::KEY_FILE).setContentText(value);
    }
};

// A PortalAnalyzeParameters names the item that is to be analysed.
class PortalAnalyzeParameters : public PortalRestValue {
public:
    PORTAL_MEMBER(FileType, fileType, setFileType, KEY_FILETYPE)
    PORTAL_MEMBER(String, itemId, setItemId, KEY_ITEMID)
};

// A PortalPublishItemParameters says which item is to become a service, and how.
class PortalPublishItemParameters : public PortalRestValue {
public:
    PORTAL_MEMBER(FileType, fileType, setFileType, KEY_FILETYPE)
    PORTAL_MEMBER(String, itemId, setItemId, KEY_ITEM_ID)
    PORTAL_MEMBER(String, outputType, setOutputType, KEY_OUTPUT_TYPE)
    QVariantMap publishParameters() const;
    void setPublishParameters(const QVariantMap& value);
};

} // namespace VorlRuntimeQt

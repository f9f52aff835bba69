#pragma once

#include <QVariantMap>

class QDomElement;

// XML in the shape of JSON.
//
// An element becomes null when it is empty, its text when it has nothing else, and otherwise a map
// of its attributes, its children by name (a list where a name repeats), its comments, the order
// of both, and its last piece of text.
class XmlUtility {
public:
    struct Options {
        QString attributePrefix = "@";
        QString textProperty = "#text";
        QString commentProperty = "#comment";
        QString nodesProperty = "#nodes"; // the order of the children; empty for none
        QString indexFormat = "[%1]";     // follows a repeated name in that list
        bool rootProperty = false;        // whether the root stands under its name
        bool preserveNamespaces = false;  // whether element names keep their prefix
    };

    // `options` has the members of Options as keys. Empty when the text does not parse.
    static QVariantMap toVariantMap(const QString& xml, const QVariantMap& options);
    static QVariant toVariant(const QDomElement& element, const Options& options);
    static void addElement(const QDomElement& element, QVariantMap& map, const Options& options);
    static QString propertyName(const QString& elementName, const Options& options);
};

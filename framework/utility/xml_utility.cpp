/*
 * Turns XML text into nested variants. `toVariantMap` checks the text, parses it with QDom and
 * reads the options; then `toVariant` walks the tree, calling itself for each child element, and
 * merges attributes, children and text into one map. Text that is refused or does not parse gives
 * an empty map, and the reason goes to the debug log.
 */
#include "framework/utility/xml_utility.h"

#include "framework/base/debug.h"
#include "utility_qt/xml_guard.h"

#include <QDomDocument>
#include <QJsonValue>

namespace {

XmlUtility::Options readXmlOptions(const QVariantMap& map) {
    XmlUtility::Options options;
    // A missing key leaves the default of Options. A value that cannot be converted gives an empty
    // string or false instead.
    const auto read = [&]<class Value>(const char* key, Value& option) {
        option = map.value(key, option).template value<Value>();
    };
    read("attributePrefix", options.attributePrefix);
    read("textProperty", options.textProperty);
    read("commentProperty", options.commentProperty);
    read("nodesProperty", options.nodesProperty);
    read("indexFormat", options.indexFormat);
    read("rootProperty", options.rootProperty);
    read("preserveNamespaces", options.preserveNamespaces);
    return options;
}

} // namespace

QVariantMap XmlUtility::toVariantMap(const QString& text, const QVariantMap& optionsMap) {
    QDomDocument document;
    const QString xml = XmlGuard::withWideCharacters(text);
    // The check sees the very string that the parser gets. A message from it skips parsing, so
    // line and column stay 0 in the log.
    QString message = XmlGuard::dangerIn(xml);
    int line = 0;
    int column = 0;
    if (!message.isEmpty() || !document.setContent(xml, false, &message, &line, &column)) {
        qCDebug(FRAMEWORK_UTILITY)
            << Q_FUNC_INFO << message << "Line:" << line << "Column:" << column;
        return {};
    }
    const Options options = readXmlOptions(optionsMap);
    // A root with nothing but text is no map, so `<a>x</a>` gives an empty one here. With
    // `rootProperty` the text is kept under the name of the root.
    if (!options.rootProperty)
        return toVariant(document.documentElement(), options).toMap();
    QVariantMap root;
    addElement(document.documentElement(), root, options);
    return root;
}

QVariant XmlUtility::toVariant(const QDomElement& element, const Options& options) {
    QVariantMap map;
    const QDomNamedNodeMap attributes = element.attributes();
    for (int i = 0; i < attributes.count(); ++i)
        map[options.attributePrefix + attributes.item(i).nodeName()] =
            attributes.item(i).nodeValue();

    QString text;
    QMap<QString, QVariantList> children;
    // Name and index of each child in document order. Whether a name repeats is known only after
    // the loop, so the index is formatted later.
    std::vector<std::pair<QString, int>> order;
    const auto collect = [&](const QString& name, const QVariant& value) {
        // The size is taken before appending, so the first child of a name gets index 0.
        order.emplace_back(name, children[name].size());
        children[name].append(value);
    };
    for (QDomNode node = element.firstChild(); !node.isNull(); node = node.nextSibling()) {
        if (node.isText() || node.isCDATASection())
            text = node.nodeValue();
        else if (node.isElement())
            collect(propertyName(node.nodeName(), options), toVariant(node.toElement(), options));
        else if (node.isComment())
            collect(options.commentProperty, node.nodeValue());
        else
            qCDebug(FRAMEWORK_UTILITY) << Q_FUNC_INFO << "Unhandled node" << node.nodeName();
    }

    // This follows the attributes, so with an empty `attributePrefix` a child replaces an
    // attribute of the same name.
    for (auto child = children.cbegin(); child != children.cend(); ++child)
        map[child.key()] = child->size() == 1 ? child->first() : QVariant(*child);
    if (!order.empty() && !options.nodesProperty.isEmpty()) {
        QVariantList nodes;
        for (const auto& [name, index] : order)
            nodes += children[name].size() == 1 ? name : name + options.indexFormat.arg(index);
        map[options.nodesProperty] = nodes;
    }

    // Only an element without attributes, children and comments gets here with an empty map. The
    // null is an explicit JSON null, not an invalid QVariant.
    if (map.isEmpty())
        return text.isEmpty() ? QVariant(QJsonValue(QJsonValue::Null)) : QVariant(text);
    if (!text.isEmpty())
        map[options.textProperty] = text;
    return map;
}

void XmlUtility::addElement(const QDomElement& element, QVariantMap& map, const Options& options) {
    // A value already in the map under this name is replaced.
    map[propertyName(element.tagName(), options)] = toVariant(element, options);
}

QString XmlUtility::propertyName(const QString& elementName, const Options& options) {
    // Without a colon indexOf gives -1, so mid starts at 0 and keeps the whole name; `k:i` is cut
    // at 2 and gives `i`.
    return options.preserveNamespaces ? elementName : elementName.mid(elementName.indexOf(':') + 1);
}

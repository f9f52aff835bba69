#pragma once

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/symbols/qml_renderer.h"
#include "runtime_qt/symbols/renderers/class_breaks_renderer.h"

#include <optional>

// The QML type ClassBreakInfo is one class of a ClassBreaksRenderer. It holds the values from its
// `minimum` up to its `maximum`, and has neither at first. A value at which one class ends and the
// next begins is in the lower one. Without a `minimum` it begins where the class before it ends.
class QmlClassBreakInfo : public QmlValue<VorlRuntimeQt::ClassBreakInfo> {
    Q_OBJECT
    QML_PROPERTY(double, minimum, setMinimum, m_value)
    QML_PROPERTY(double, maximum, setMaximum, m_value)
    // What a legend says beside the symbol.
    QML_PROPERTY(QString, label, setLabel, m_value)
    // A longer text about the class. The map doesn't show it.
    QML_PROPERTY(QString, description, setDescription, m_value)
    Q_PROPERTY(QmlSymbol* symbol READ symbol WRITE setSymbol NOTIFY symbolChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    // The minimum stays if the JSON has none.
    void setJson(const QVariantMap& json) override;

    // Copied when it is read and when it is written, so set it again after a change. Null, as at
    // first, stands for none.
    QmlSymbol* symbol() const;
    void setSymbol(QmlSymbol* symbol);

signals:
    void symbolChanged();

private:
    void onCopyRead(QmlObject* copy) override;
};

// The QML type ClassBreaksRenderer sorts features into ranges of one numeric attribute. It keeps
// copies of its classes, and hands out copies: to change one, remove it and add it again.
class QmlClassBreaksRenderer : public QmlRenderer {
    Q_OBJECT
    // The numeric attribute that decides on the class. It may be a date: the classes are then in
    // milliseconds since 1970, as from `getTime()`.
    QML_PROPERTY(QString, attributeName, setAttributeName, rt())
    // What a legend says beside the `defaultSymbol`.
    QML_PROPERTY(QString, defaultLabel, setDefaultLabel, rt())
    // The lowest value of all, which belongs to the first class. That begins here if it has no
    // `minimum`; without either, it holds its `maximum` alone.
    QML_PROPERTY(double, minimumValue, setMinimumValue, rt())
    Q_PROPERTY(QString normalizationField READ normalizationField WRITE setNormalizationField NOTIFY
                   normalizationFieldChanged)
    Q_PROPERTY(double normalizationTotal READ normalizationTotal WRITE setNormalizationTotal NOTIFY
                   normalizationTotalChanged)
    Q_PROPERTY(QmlEnums::NormalizationType normalizationType READ normalizationType WRITE
                   setNormalizationType NOTIFY normalizationTypeChanged)
    Q_PROPERTY(QmlSymbol* defaultSymbol READ defaultSymbol WRITE setDefaultSymbol NOTIFY
                   defaultSymbolChanged)
    Q_PROPERTY(bool hasOverlaps READ hasOverlaps NOTIFY classBreaksChanged)
    Q_PROPERTY(
        QQmlListProperty<QmlClassBreakInfo> classBreaks READ classBreaks NOTIFY classBreaksChanged)
    Q_CLASSINFO("DefaultProperty", "classBreaks")

public:
    explicit QmlClassBreaksRenderer(QObject* parent = nullptr);

    // The renderer stays its owner's.
    QmlClassBreaksRenderer(VorlRuntimeQt::ClassBreaksRenderer* renderer, QObject* parent);

    // The attribute to divide by, for `Enums.NormalizationTypeNormalizeByField`.
    QString normalizationField() const { return rt().normalizationField(); }
    void setNormalizationField(const QString& name);
    // The number that stands for 100 percent, for
    // `Enums.NormalizationTypeNormalizeByPercentOfTotal`.
    double normalizationTotal() const { return rt().normalizationTotal(); }
    void setNormalizationTotal(double total);
    // What is done to an attribute's value before its class is looked up: nothing, a division by
    // another attribute, its logarithm to the base 10, or its share of a total, in percent.
    QmlEnums::NormalizationType normalizationType() const {
        return enumCast<QmlEnums::NormalizationType>(rt().normalizationType());
    }
    void setNormalizationType(QmlEnums::NormalizationType type);

    // What draws the features that fit no class: without it, they aren't on the map. Copied when it
    // is read and when it is written, so set it again after a change. Null is ignored.
    QmlSymbol* defaultSymbol() const;
    void setDefaultSymbol(QmlSymbol* symbol);

    // Whether one class begins within another. Classes that only touch don't overlap.
    bool hasOverlaps() const { return rt().hasOverlaps(); }
    // Ordered by their `maximum`. Classes may be declared inside the renderer.
    QQmlListProperty<QmlClassBreakInfo> classBreaks();

    // Of two classes with the same `maximum` the first stays. Null raises an error, as does a class
    // whose `minimum` is not below its `maximum`.
    Q_INVOKABLE void addBreak(QmlClassBreakInfo* classBreak);
    // Removes the class that has the same `minimum` and `maximum`. Null raises an error.
    Q_INVOKABLE void removeBreak(QmlClassBreakInfo* classBreak);
    // Removes all classes. The `defaultSymbol` then draws every feature.
    Q_INVOKABLE void removeAll();

signals:
    void normalizationFieldChanged();
    void normalizationTotalChanged();
    void normalizationTypeChanged();
    void defaultSymbolChanged();
    void classBreaksChanged();

private:
    VorlRuntimeQt::ClassBreaksRenderer& rt() const {
        return static_cast<VorlRuntimeQt::ClassBreaksRenderer&>(*rtRenderer());
    }

    const QList<VorlRuntimeQt::ClassBreakInfo>& classes() const;
    void replaceBreak(int position, QmlClassBreakInfo* classBreak);
    int classCount() const { return classes().size(); }
    QmlClassBreakInfo* classAt(int index) {
        return listElement<QmlClassBreakInfo, &QmlClassBreaksRenderer::classAt>(this, index,
                                                                                classes()[index]);
    }

    // Kept until the next change, or walking the list would convert all classes for each one.
    mutable std::optional<QList<VorlRuntimeQt::ClassBreakInfo>> m_classes;

    // As they were taken over from their declarations, by their position there.
    QList<std::optional<VorlRuntimeQt::ClassBreakInfo>> m_declaredClasses;
};

#pragma once

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/symbols/qml_renderer.h"
#include "runtime_qt/symbols/renderers/unique_value_renderer.h"

#include <optional>

// The QML type UniqueValueInfo is one class of a UniqueValueRenderer.
class QmlUniqueValueInfo : public QmlValue<VorlRuntimeQt::UniqueValueInfo> {
    Q_OBJECT
    Q_PROPERTY(QVariantList value READ value WRITE setValue NOTIFY valueChanged)
    Q_PROPERTY(QString label READ label WRITE setLabel NOTIFY labelChanged)
    Q_PROPERTY(QString description READ description WRITE setDescription NOTIFY descriptionChanged)
    Q_PROPERTY(QmlSymbol* symbol READ symbol WRITE setSymbol NOTIFY symbolChanged)
    Q_PROPERTY(
        QString jsonDelimiter READ jsonDelimiter WRITE setJsonDelimiter NOTIFY jsonDelimiterChanged)
    Q_PROPERTY(QVariantMap json READ json)

public:
    explicit QmlUniqueValueInfo(QObject* parent = nullptr)
        : QmlValue(parent), m_jsonDelimiter(",") {}
    explicit QmlUniqueValueInfo(const VorlRuntimeQt::UniqueValueInfo& info,
                                QObject* parent = nullptr)
        : QmlValue(info, parent), m_jsonDelimiter("\t") {}

    QString toJsonString() const override { return m_value.toJson(m_jsonDelimiter); }

    // One value for each of the renderer's `attributeNames`.
    QVariantList value() const { return m_value.value(); }
    void setValue(const QVariantList& values);
    // What a legend says beside the symbol.
    QString label() const { return m_value.label(); }
    void setLabel(const QString& label);
    // A longer text about the class. The map doesn't show it.
    QString description() const { return m_value.description(); }
    void setDescription(const QString& description);

    // Copied when it is read and when it is written, so set it again after a change. Null, as at
    // first, stands for none.
    QmlSymbol* symbol() const;
    void setSymbol(QmlSymbol* symbol);

    // What stands between the values in the JSON.
    QString jsonDelimiter() const { return m_jsonDelimiter; }
    void setJsonDelimiter(const QString& delimiter);

signals:
    void valueChanged();
    void labelChanged();
    void descriptionChanged();
    void symbolChanged();
    void jsonDelimiterChanged();

private:
    QString m_jsonDelimiter;
};

// The QML type UniqueValueRenderer sorts features into classes by the values of some attributes. It
// keeps copies of its classes, and hands out copies: to change one, remove it and add it again.
class QmlUniqueValueRenderer : public QmlRenderer {
    Q_OBJECT
    Q_PROPERTY(QStringList attributeNames READ attributeNames WRITE setAttributeNames NOTIFY
                   attributeNamesChanged)
    Q_PROPERTY(
        QString defaultLabel READ defaultLabel WRITE setDefaultLabel NOTIFY defaultLabelChanged)
    Q_PROPERTY(QmlSymbol* defaultSymbol READ defaultSymbol WRITE setDefaultSymbol NOTIFY
                   defaultSymbolChanged)
    Q_PROPERTY(QQmlListProperty<QmlUniqueValueInfo> uniqueValues READ uniqueValues NOTIFY
                   uniqueValuesChanged)
    Q_CLASSINFO("DefaultProperty", "uniqueValues")

public:
    explicit QmlUniqueValueRenderer(QObject* parent = nullptr);

    // The renderer stays its owner's.
    QmlUniqueValueRenderer(VorlRuntimeQt::UniqueValueRenderer* renderer, QObject* parent);

    // The attributes whose values decide on the class. JSON is read with up to three.
    QStringList attributeNames() const { return rt().attributeNames(); }
    void setAttributeNames(const QStringList& names);
    // What a legend says beside the `defaultSymbol`.
    QString defaultLabel() const { return rt().defaultLabel(); }
    void setDefaultLabel(const QString& label);

    // What draws the features that fit no class. Copied when it is read and when it is written, so
    // set it again after a change. Null is ignored.
    QmlSymbol* defaultSymbol() const;
    void setDefaultSymbol(QmlSymbol* symbol);

    // Ordered by the texts of their values. Classes may be declared inside the renderer.
    QQmlListProperty<QmlUniqueValueInfo> uniqueValues();

    // Of two classes with the same values the first stays. Null raises an error.
    Q_INVOKABLE void addValue(QmlUniqueValueInfo* uniqueValue);
    // Removes the class that has the same values. Null raises an error.
    Q_INVOKABLE void removeValue(QmlUniqueValueInfo* uniqueValue);
    // Removes all classes. The `defaultSymbol` then draws every feature.
    Q_INVOKABLE void removeAll();

signals:
    void attributeNamesChanged();
    void defaultLabelChanged();
    void defaultSymbolChanged();
    void uniqueValuesChanged();

private:
    VorlRuntimeQt::UniqueValueRenderer& rt() const {
        return static_cast<VorlRuntimeQt::UniqueValueRenderer&>(*rtRenderer());
    }

    const QList<VorlRuntimeQt::UniqueValueInfo>& classes() const;
    void replaceValue(int position, QmlUniqueValueInfo* uniqueValue);
    int classCount() const { return classes().size(); }
    QmlUniqueValueInfo* classAt(int index) {
        return listElement<QmlUniqueValueInfo, &QmlUniqueValueRenderer::classAt>(this, index,
                                                                                 classes()[index]);
    }

    // Kept until the next change, or walking the list would convert all classes for each one.
    mutable std::optional<QList<VorlRuntimeQt::UniqueValueInfo>> m_classes;

    // As they were taken over from their declarations, by their position there.
    QList<std::optional<VorlRuntimeQt::UniqueValueInfo>> m_declaredClasses;
};

#pragma once

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/symbols/qml_renderer.h"
#include "runtime_qt/symbols/renderers/unique_value_renderer.h"

#include <optional>

// The QML type UniqueValueInfo is one class of a UniqueValueRenderer.
class QmlUniqueValueInfo : public QmlValue<VorlRuntimeQt::UniqueValueInfo> {
    Q_OBJECT
    // One value for each of the renderer's `attributeNames`.
    QML_PROPERTY(QVariantList, value, setValue, m_value)
    // What a legend says beside the symbol.
    QML_PROPERTY(QString, label, setLabel, m_value)
    // A longer text about the class. The map doesn't show it.
    QML_PROPERTY(QString, description, setDescription, m_value)
    Q_PROPERTY(QmlSymbol* symbol READ symbol WRITE setSymbol NOTIFY symbolChanged)
    Q_PROPERTY(
        QString jsonDelimiter READ jsonDelimiter WRITE setJsonDelimiter NOTIFY jsonDelimiterChanged)
    Q_PROPERTY(QVariantMap json READ followedJson NOTIFY objectChanged)

public:
    explicit QmlUniqueValueInfo(QObject* parent = nullptr)
        : QmlValue(parent), m_jsonDelimiter(",") {}
    explicit QmlUniqueValueInfo(const VorlRuntimeQt::UniqueValueInfo& info,
                                QObject* parent = nullptr)
        : QmlValue(info, parent), m_jsonDelimiter("\t") {}

    QString toJsonString() const override { return m_value.toJson(m_jsonDelimiter); }

    // Copied when it is read and when it is written, so set it again after a change. Null, as at
    // first, stands for none.
    QmlSymbol* symbol() const;
    void setSymbol(QmlSymbol* symbol);

    // What stands between the values in the JSON.
    QString jsonDelimiter() const { return m_jsonDelimiter; }
    void setJsonDelimiter(const QString& delimiter);

signals:
    void symbolChanged();
    void jsonDelimiterChanged();

private:
    void onCopyRead(QmlObject* copy) override;

    QString m_jsonDelimiter;
};

// The QML type UniqueValueRenderer sorts features into classes by the values of some attributes. It
// keeps copies of its classes, and hands out copies: to change one, remove it and add it again.
class QmlUniqueValueRenderer : public QmlRenderer {
    Q_OBJECT
    // The attributes whose values decide on the class. JSON is read with up to three.
    QML_PROPERTY(QStringList, attributeNames, setAttributeNames, rt())
    // What a legend says beside the `defaultSymbol`.
    QML_PROPERTY(QString, defaultLabel, setDefaultLabel, rt())
    Q_PROPERTY(QmlSymbol* defaultSymbol READ defaultSymbol WRITE setDefaultSymbol NOTIFY
                   defaultSymbolChanged)
    Q_PROPERTY(QQmlListProperty<QmlUniqueValueInfo> uniqueValues READ uniqueValues NOTIFY
                   uniqueValuesChanged)
    Q_CLASSINFO("DefaultProperty", "uniqueValues")

public:
    explicit QmlUniqueValueRenderer(QObject* parent = nullptr);

    // The renderer stays its owner's.
    QmlUniqueValueRenderer(VorlRuntimeQt::UniqueValueRenderer* renderer, QObject* parent);

    // What draws the features that fit no class: without it, they aren't on the map. Copied when it
    // is read and when it is written, so set it again after a change. Null is ignored.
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

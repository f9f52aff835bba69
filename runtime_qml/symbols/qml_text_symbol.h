#pragma once

#include "runtime_qml/symbols/qml_marker_symbol.h"
#include "runtime_qt/symbols/symbols/text_symbol.h"

// The QML type TextSymbol writes a text at a point.
class QmlTextSymbol : public QmlMarkerSymbol {
    Q_OBJECT
    Q_PROPERTY(QString text READ text WRITE setText NOTIFY textChanged)
    Q_PROPERTY(float size READ size WRITE setSize NOTIFY sizeChanged)
    Q_PROPERTY(QColor textColor READ textColor WRITE setTextColor NOTIFY textColorChanged)
    Q_PROPERTY(QString fontFamily READ fontFamily WRITE setFontFamily NOTIFY fontFamilyChanged)
    Q_PROPERTY(bool bold READ bold WRITE setBold NOTIFY boldChanged)
    Q_PROPERTY(bool italic READ italic WRITE setItalic NOTIFY italicChanged)
    Q_PROPERTY(bool underline READ underline WRITE setUnderline NOTIFY underlineChanged)
    Q_PROPERTY(
        bool strikeThrough READ strikeThrough WRITE setStrikeThrough NOTIFY strikeThroughChanged)
    Q_PROPERTY(bool antiAliased READ antiAliased WRITE setAntiAliased NOTIFY antiAliasedChanged)
    Q_PROPERTY(float textOutlineWidth READ textOutlineWidth WRITE setTextOutlineWidth NOTIFY
                   textOutlineWidthChanged)
    Q_PROPERTY(QColor textOutlineColor READ textOutlineColor WRITE setTextOutlineColor NOTIFY
                   textOutlineColorChanged)
    Q_PROPERTY(QColor backgroundColor READ backgroundColor WRITE setBackgroundColor NOTIFY
                   backgroundColorChanged)
    Q_PROPERTY(bool rightToLeft READ rightToLeft WRITE setRightToLeft NOTIFY rightToLeftChanged)
    Q_PROPERTY(QmlEnums::HorizontalAlignment horizontalAlignment READ horizontalAlignment WRITE
                   setHorizontalAlignment NOTIFY horizontalAlignmentChanged)
    Q_PROPERTY(QmlEnums::VerticalAlignment verticalAlignment READ verticalAlignment WRITE
                   setVerticalAlignment NOTIFY verticalAlignmentChanged)

public:
    explicit QmlTextSymbol(QObject* parent = nullptr) : QmlMarkerSymbol(parent) {}
    explicit QmlTextSymbol(const VorlRuntimeQt::TextSymbol& symbol, QObject* parent = nullptr)
        : QmlMarkerSymbol(parent), m_symbol(symbol) {}

    const VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() const override { return m_symbol; }
    VorlRuntimeQt::MarkerSymbol& rtMarkerSymbol() override { return m_symbol; }

    QString text() const { return m_symbol.text(); }
    void setText(const QString& text);
    float size() const { return m_symbol.size(); }
    void setSize(float size);
    QColor textColor() const { return m_symbol.textColor(); }
    void setTextColor(const QColor& color);
    QString fontFamily() const { return m_symbol.fontFamily(); }
    void setFontFamily(const QString& family);
    bool bold() const { return m_symbol.bold(); }
    void setBold(bool on);
    bool italic() const { return m_symbol.italic(); }
    void setItalic(bool on);
    bool underline() const { return m_symbol.underline(); }
    void setUnderline(bool on);
    bool strikeThrough() const { return m_symbol.strikeThrough(); }
    void setStrikeThrough(bool on);
    bool antiAliased() const { return m_symbol.antiAliased(); }
    void setAntiAliased(bool on);
    float textOutlineWidth() const { return m_symbol.textOutlineWidth(); }
    void setTextOutlineWidth(float width);
    QColor textOutlineColor() const { return m_symbol.textOutlineColor(); }
    void setTextOutlineColor(const QColor& color);
    QColor backgroundColor() const { return m_symbol.backgroundColor(); }
    void setBackgroundColor(const QColor& color);
    bool rightToLeft() const { return m_symbol.rightToLeft(); }
    void setRightToLeft(bool on);
    QmlEnums::HorizontalAlignment horizontalAlignment() const {
        return enumCast<QmlEnums::HorizontalAlignment>(m_symbol.horizontalAlignment());
    }
    void setHorizontalAlignment(QmlEnums::HorizontalAlignment alignment);
    QmlEnums::VerticalAlignment verticalAlignment() const {
        return enumCast<QmlEnums::VerticalAlignment>(m_symbol.verticalAlignment());
    }
    void setVerticalAlignment(QmlEnums::VerticalAlignment alignment);

signals:
    void textChanged();
    void sizeChanged();
    void textColorChanged();
    void fontFamilyChanged();
    void boldChanged();
    void italicChanged();
    void underlineChanged();
    void strikeThroughChanged();
    void antiAliasedChanged();
    void textOutlineWidthChanged();
    void textOutlineColorChanged();
    void backgroundColorChanged();
    void rightToLeftChanged();
    void horizontalAlignmentChanged();
    void verticalAlignmentChanged();

private:
    VorlRuntimeQt::TextSymbol m_symbol;
};

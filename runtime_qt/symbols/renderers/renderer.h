#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/symbols/symbol.h"

namespace Vorl_runtimecore::Map_renderer {
class Renderer;
}

namespace VorlRuntimeQt {

class Feature;

enum class RendererType { NoType = 0, Simple = 1, UniqueValue = 2, ClassBreak = 3, Dictionary = 4 };

// A renderer decides which symbol draws each graphic or feature of a layer. For the thread that
// owns it.
//
// Drawing threads read the core renderer without a lock, so one that anybody else holds is never
// changed: a changed copy takes its place. A layer therefore takes `core()` anew on `changed`, and
// keeps this object in a QPointer, as a script may drop it.
class Renderer : public Object {
    Q_OBJECT

public:
    using Core = std::shared_ptr<Core_renderer::Renderer>;

    // Of no type: it gives no symbol, and has no JSON.
    explicit Renderer(QObject* parent = nullptr) : Object(parent) {}

    // An object of the kind that suits `core`, which it shares. Null for null, and for a kind
    // without a public class.
    static Renderer* create(Core core, QObject* parent = nullptr);

    // Null unless "type" is that of a public class, in any letter case. Throws like `fromJson`, and
    // then leaves no object behind.
    static Renderer* createFromJson(const QString& json, QObject* parent = nullptr);
    static Renderer* createFromVariantMap(const QVariantMap& json, QObject* parent = nullptr);

    // Of the same class, and independent.
    Renderer* clone(QObject* parent = nullptr) const;

    RendererType rendererType() const;
    RendererType type() const { return rendererType(); }

    // What it would draw the feature with, or its default symbol. The feature may be null.
    virtual Symbol symbol(const Feature*) const { return {}; }

    virtual QString toJson() const;
    QVariantMap toVariantMap() const;

    // Takes the members that the text has. Throws the core's exceptions for JSON that it refuses,
    // and then has changed nothing.
    void fromJson(const QString& json);

    // Null only in a renderer of no type.
    const Core& core() const { return core_; }

signals:
    // After every change; `core()` may be another one now.
    void changed();

protected:
    Renderer(Core core, QObject* parent) : Object(parent), core_(std::move(core)) {}

    // T is the class of the core renderer.
    template <class T>
    const T& read() const {
        return static_cast<const T&>(*core_);
    }

    // The core renderer, to be changed; emit `changed` afterwards. If others hold it, this renderer
    // gets a copy first, which shares its classes' symbols: they never change either.
    template <class T>
    T& write() {
        if (cow_ptr<T>::is_shared(core_))
            core_ = std::make_shared<T>(read<T>());
        return static_cast<T&>(*core_);
    }

    template <class T, class Parameter, class Value>
    void set(void (T::*setter)(Parameter), Value&& value) {
        (write<T>().*setter)(std::forward<Value>(value));
        emit changed();
    }

private:
    Core core_;
};

// A simple renderer draws everything with one symbol.
class SimpleRenderer : public Renderer {
    Q_OBJECT

public:
    explicit SimpleRenderer(QObject* parent = nullptr) : SimpleRenderer(Symbol(), parent) {}
    explicit SimpleRenderer(const Symbol& symbol, QObject* parent = nullptr);

    // For `Renderer::create`, which knows that the core is of this kind.
    SimpleRenderer(Core core, QObject* parent) : Renderer(std::move(core), parent) {}

    // The setter ignores a null symbol.
    Symbol symbol(const Feature* feature = nullptr) const override;
    void setSymbol(const Symbol& symbol);
};

} // namespace VorlRuntimeQt

#pragma once

#include "runtime_qt/symbols/renderers/renderer.h"

namespace VorlRuntimeQt {

// A dictionary renderer draws each graphic with the military symbol that its attribute "sic" names,
// labelled from its other attributes. A graphic keeps that symbol until it is given another or
// none, and takes it along into its copies and its JSON.
//
// In a static graphics layer all symbols have their own size and their labels, whatever is set
// here.
//
// It draws nothing, and has no JSON, until `fromJson` has given it a "dictionaryType".
class DictionaryRenderer : public Renderer {
    Q_OBJECT

public:
    explicit DictionaryRenderer(QObject* parent = nullptr);

    // For `Renderer::create`, which knows that the core is of this kind.
    DictionaryRenderer(Core core, QObject* parent);

    // A MultiLayerSymbol, without parts where there is nothing to draw.
    Symbol symbol(const Feature* feature) const override;

    // Labels show from the smallest scale to the largest; 0 is no limit.
    bool labelsVisible() const;
    double labelMinScale() const;
    double labelMaxScale() const;
    void setLabelsVisible(const bool& visible);
    void setLabelMinScale(const double& scale);
    void setLabelMaxScale(const double& scale);

    // Of point symbols.
    double symbolScaleFactor() const;
};

} // namespace VorlRuntimeQt

#include "runtime_qml/dk/model/qml_route.h"

// A layer deletes a graphic that is taken out of it; the next read then makes another.
QmlGraphic* QmlRoute::route() {
    if (m_value.route() && (!m_graphic || !m_graphic->rtGraphic())) {
        m_graphic = QmlGraphic(m_value.route(), nullptr).clone();
        m_keptGraphic.clear();
        m_keptGraphic.keep(m_graphic, qjsEngine(this));
    }
    return m_graphic;
}

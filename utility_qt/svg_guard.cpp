#include "utility_qt/svg_guard.h"

#include <QHash>
#include <QPaintDevice>
#include <QPaintEngine>
#include <QPainter>
#include <QPainterPath>
#include <QSvgRenderer>
#include <QXmlStreamReader>

#include <cmath>
#include <limits>
#include <numeric>

namespace SvgGuard {
namespace {

constexpr double mostDrawnElements = 1e6;
constexpr int longestChain = 32;
constexpr double mostRuleTests = 1e7; // Qt tests each rule with each element

struct Element {
    int parent = -1;
    int name = -1;
    int repeated = -1; // the name of the one that it shows again
};

// Goes along one more link of each chain at a time, until that changes nothing. A chain without an
// end counts as too long.
bool repeatTooOften(const std::vector<Element>& elements, int names) {
    std::vector<double> namedCounts(names);
    for (int length = 0; length < longestChain; ++length) {
        std::vector<double> counts(elements.size(), 1), newCounts(names);
        double all = 0;
        for (std::size_t at = elements.size(); at-- > 0;) { // an element stands behind its parent
            const Element& element = elements[at];
            if (element.repeated >= 0)
                counts[at] += namedCounts[element.repeated];
            if (element.name >= 0)
                newCounts[element.name] += counts[at];
            (element.parent >= 0 ? counts[element.parent] : all) += counts[at];
        }
        if (all > mostDrawnElements)
            return true;
        if (newCounts == namedCounts)
            return false;
        namedCounts = std::move(newCounts);
    }
    return true;
}

// Adds up the work of what is painted, and paints nothing.
class MeasuringEngine : public QPaintEngine {
public:
    explicit MeasuringEngine(QSize size)
        : QPaintEngine(AllFeatures), m_size(size), m_changes(size.height() + 2) {}

    double steps() const { return m_steps; }

    bool begin(QPaintDevice*) override { return true; }
    bool end() override { return true; }
    void updateState(const QPaintEngineState&) override {}
    Type type() const override { return User; }

    void drawPixmap(const QRectF& target, const QPixmap&, const QRectF&) override {
        addPicture(target);
    }
    void drawImage(const QRectF& target, const QImage&, const QRectF&,
                   Qt::ImageConversionFlags) override {
        addPicture(target);
    }
    void drawPath(const QPainterPath& path) override {
        if (!startShape(path.controlPointRect()))
            return;
        QPointF start, last;
        for (int i = 0; i < path.elementCount(); ++i) { // a curve is no longer than its controls
            const QPainterPath::Element element = path.elementAt(i);
            const QPointF point = m_transform.map(QPointF(element));
            if (element.isMoveTo()) {
                addEdge(last, start);
                start = point;
            } else {
                addLine(last, point);
            }
            last = point;
        }
        addEdge(last, start);
        finishShape();
    }
    void drawPolygon(const QPointF* points, int count, PolygonDrawMode mode) override {
        const QPolygonF polygon(QVector<QPointF>(points, points + count));
        if (count == 0 || !startShape(polygon.boundingRect()))
            return;
        m_isFilled = m_isFilled && mode != PolylineMode;
        for (int i = 1; i < count; ++i)
            addLine(m_transform.map(points[i - 1]), m_transform.map(points[i]));
        addEdge(m_transform.map(points[count - 1]), m_transform.map(points[0]));
        finishShape();
    }

private:
    static constexpr double stepsOfCall = 200;
    static constexpr double stepsOfPixel = 0.25;
    static constexpr double stepsOfPicturePixel = 2;
    static constexpr double stepsOfThinPixel = 5;

    double areaOf(const QRectF& shape) const {
        const QRectF shown = shape & QRectF(QPointF(), m_size);
        return std::max(shown.width(), 0.0) * std::max(shown.height(), 0.0);
    }

    void addPicture(const QRectF& target) {
        const QRectF shown = painter()->combinedTransform().mapRect(target);
        m_steps += stepsOfCall + stepsOfPicturePixel * areaOf(shown);
    }

    // False when there is no need to look at it.
    bool startShape(const QRectF& bounds) {
        m_steps += stepsOfCall;
        if (!(m_steps <= mostSteps))
            return false;
        m_transform = painter()->combinedTransform();
        const QPen pen = painter()->pen();
        const double scale = std::max(std::hypot(m_transform.m11(), m_transform.m12()),
                                      std::hypot(m_transform.m21(), m_transform.m22()));
        m_penWidth = pen.widthF() * scale;
        const bool hasPen = pen.style() != Qt::NoPen;
        m_isThin = hasPen && m_penWidth <= 1 && pen.brush().isOpaque(); // Qt makes no outline then
        m_isStroked = hasPen && !m_isThin;
        m_isFilled = painter()->brush().style() != Qt::NoBrush;
        m_dashesPerPixel = 0;
        if (pen.style() != Qt::SolidLine && m_isStroked) {
            const QVector<qreal> pattern = pen.dashPattern();
            const double period = std::accumulate(pattern.begin(), pattern.end(), 0.0);
            if (period > 0)
                m_dashesPerPixel = pattern.size() / 2.0 / (period * m_penWidth);
        }
        const double margin = m_isStroked ? m_penWidth / 2 : 0;
        const QRectF shape = m_transform.mapRect(bounds).adjusted(-margin, -margin, margin, margin);
        m_steps += stepsOfPixel * areaOf(shape);
        return hasPen || m_isFilled;
    }

    // An edge that passes so many pixels in each row of that range.
    void addRows(double from, double to, double cells) {
        const double height = m_size.height();
        if (!(to >= 0 && from <= height)) // nor if one is no number
            return;
        const int first = int(std::max(from, 0.0)), last = int(std::min(to, height));
        m_changes[first] += cells;
        m_changes[last + 1] -= cells;
        m_first = std::min(m_first, first);
        m_last = std::max(m_last, last);
    }

    double cellsInRow(const QPointF& a, const QPointF& b) const {
        const double width = std::min<double>(std::abs(a.x() - b.x()), m_size.width());
        return 1 + width / std::max(std::abs(a.y() - b.y()), 1.0);
    }

    void addEdge(const QPointF& a, const QPointF& b) {
        if (m_isFilled)
            addRows(std::min(a.y(), b.y()), std::max(a.y(), b.y()), cellsInRow(a, b));
    }

    void addLine(const QPointF& a, const QPointF& b) {
        addEdge(a, b);
        if (m_isThin) {
            m_steps +=
                stepsOfThinPixel * (std::min<double>(std::abs(a.x() - b.x()), m_size.width()) +
                                    std::min<double>(std::abs(a.y() - b.y()), m_size.height()));
        }
        if (!m_isStroked)
            return;
        const double top = std::min(a.y(), b.y()), bottom = std::max(a.y(), b.y());
        const double capCells = m_dashesPerPixel * (m_penWidth + 2);
        addRows(top, bottom, cellsInRow(a, b) * (2 + 2 * capCells));
        addRows(b.y() - m_penWidth / 2, b.y() + m_penWidth / 2, 2); // the join
    }

    void finishShape() {
        double cells = 0;
        for (int row = m_first; row <= m_last; ++row) {
            cells += m_changes[row];
            m_steps += cells * (1 + std::min<double>(cells, m_size.width()) / 2);
        }
        if (m_last >= 0)
            std::fill(m_changes.begin() + m_first, m_changes.begin() + m_last + 2, 0);
        m_first = std::numeric_limits<int>::max();
        m_last = -1;
    }

    const QSize m_size;
    double m_steps = 0;

    QTransform m_transform;
    double m_penWidth = 0;
    double m_dashesPerPixel = 0;
    bool m_isThin = false;
    bool m_isStroked = false; // with an outline
    bool m_isFilled = false;
    std::vector<double> m_changes; // of the number of passed pixels, from row to row
    int m_first = std::numeric_limits<int>::max();
    int m_last = -1;
};

class MeasuringDevice : public QPaintDevice {
public:
    explicit MeasuringDevice(QSize size) : m_size(size), m_engine(size) {}
    double steps() const { return m_engine.steps(); }
    QPaintEngine* paintEngine() const override { return &m_engine; }

protected:
    int metric(PaintDeviceMetric metric) const override {
        constexpr int dotsPerInch = 96;
        switch (metric) {
        case PdmWidth:
            return m_size.width();
        case PdmHeight:
            return m_size.height();
        case PdmDpiX:
        case PdmDpiY:
        case PdmPhysicalDpiX:
        case PdmPhysicalDpiY:
            return dotsPerInch;
        case PdmDevicePixelRatio:
            return 1;
        default:
            return QPaintDevice::metric(metric);
        }
    }

private:
    const QSize m_size;
    mutable MeasuringEngine m_engine;
};

} // namespace

Contents contentsOf(const QByteArray& svg) {
    Contents contents;
    std::vector<Element> elements;
    QHash<QString, int> names;
    const auto numberOf = [&](const QString& name) {
        return name.isEmpty() ? -1 : *names.insert(name, names.value(name, names.size()));
    };
    double rules = 0;
    int parent = -1;
    QXmlStreamReader xml(svg);
    xml.setNamespaceProcessing(false); // Qt draws pictures whose prefixes are not declared, too
    while (!xml.atEnd()) {
        xml.readNext();
        if (xml.isCharacters()) {
            rules += xml.text().count(u'{');
        } else if (xml.isEndElement()) {
            parent = elements[parent].parent;
        } else if (xml.isStartElement()) {
            const QXmlStreamAttributes attributes = xml.attributes();
            const QString source = attributes.value("xlink:href").toString();
            const QString id = attributes.value("id").toString();
            Element element{parent,
                            numberOf(id.isEmpty() ? attributes.value("xml:id").toString() : id)};
            if (xml.qualifiedName().split(u':').last() == QLatin1String("image"))
                contents.pictures += source.trimmed();
            else
                element.repeated = numberOf(source.mid(1)); // Qt takes any first sign for a "#"
            parent = int(elements.size());
            elements.push_back(element);
        }
    }
    contents.isTangled =
        rules * elements.size() > mostRuleTests || repeatTooOften(elements, names.size());
    return contents;
}

Drawing measure(const QByteArray& svg) {
    constexpr int longestSide = 32767; // Qt draws nothing beyond
    QSvgRenderer renderer(svg);
    const QSize size = renderer.defaultSize();
    if (!renderer.isValid() || size.isEmpty())
        return {};
    MeasuringDevice device(size.boundedTo({longestSide, longestSide}));
    QPainter painter(&device);
    renderer.render(&painter, QRectF(QPointF(), size));
    painter.end();
    return {size, device.steps()};
}

} // namespace SvgGuard

/*
 * The methods change the list and then emit valuesChanged, which the properties share. Calls that
 * plainly alter nothing, such as those with a null layer, an index out of range or an array
 * without numbers, return before the signal.
 */
#include "runtime_qml/map/qml_resolution_list.h"

#include "utility_qt/json_utility.h"

void QmlResolutionList::addFromLayer(QmlLayer* layer) {
    if (!layer)
        return;
    m_list.addFromLayer(layer->rtLayer());
    emit valuesChanged();
}

void QmlResolutionList::append(const QVariant& res) {
    const QVariant plain = JsonUtility::unwrapped(res);
    const QVariantList values =
        plain.canConvert<QVariantList>() ? plain.value<QVariantList>() : QVariantList{plain};
    QList<double> numbers;
    // Entries that don't convert are skipped, while text that reads as a number counts: [100,
    // "50", "x"] adds 100 and 50.
    for (const QVariant& value : values) {
        bool isNumber = false;
        if (const double number = value.toDouble(&isNumber); isNumber)
            numbers += number;
    }
    if (numbers.isEmpty())
        return;
    m_list.append(numbers);
    emit valuesChanged();
}

void QmlResolutionList::insert(int i, double value) {
    m_list.insert(i, value);
    emit valuesChanged();
}

void QmlResolutionList::replace(int i, double value) {
    if (!hasEntry(i))
        return;
    m_list.replace(i, value);
    emit valuesChanged();
}

bool QmlResolutionList::removeOne(double res) {
    if (!m_list.removeOne(res))
        return false;
    emit valuesChanged();
    return true;
}

void QmlResolutionList::removeAt(int i) {
    // On an empty list removeFirst passes 0 and removeLast passes -1, and both end here.
    if (!hasEntry(i))
        return;
    m_list.removeAt(i);
    emit valuesChanged();
}

void QmlResolutionList::clear() {
    if (m_list.isEmpty())
        return;
    m_list.clear();
    emit valuesChanged();
}

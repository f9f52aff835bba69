#pragma once

#include <QList>
#include <QVariant>

// The numbers that a getter returns for a property of type QVariant, as scripts get a copy only of
// such a property. A QStringList needs no such help.
template <class Number>
class NumberList : public QList<Number> {
public:
    NumberList(const QList<Number>& numbers) : QList<Number>(numbers) {}
    operator QVariant() const { return QVariant::fromValue<QList<Number>>(*this); }
};

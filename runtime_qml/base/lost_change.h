#pragma once

class QMetaProperty;
class QmlObject;

// A script that writes `graphic.symbol.color = "red"`, or calls `graphic.geometry.setXY(1, 2)`, has
// only changed the copy that it has read from that property, and lost it. The log tells so, once
// for each line. What a script does with a copy that it has in a variable is its own business.
void warnOfLostChange(const QmlObject& copy, const QMetaProperty& property);

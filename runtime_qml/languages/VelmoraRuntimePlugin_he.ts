<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="he">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>הסתר מיקום</translation></message>
    <message><source>Show Position</source><translation>הצג מיקום</translation></message>
    <message><source>Off</source><translation>כבוי</translation></message>
    <message><source>On</source><translation>פועל</translation></message>
    <message><source>Autopan</source><translation>מעקב אחר המיקום</translation></message>
    <message><source>Navigation</source><translation>ניווט</translation></message>
    <message><source>Compass</source><translation>מצפן</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>סוג</translation></message>
    <message><source>Owner</source><translation>בעלים</translation></message>
    <message><source>Created</source><translation>נוצר</translation></message>
    <message><source>Last Modified</source><translation>שונה לאחרונה</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>מ׳</translation></message>
    <message><source>km</source><translation>ק״מ</translation></message>
</context>
</TS>

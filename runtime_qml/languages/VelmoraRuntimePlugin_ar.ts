<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ar">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>إخفاء الموقع</translation></message>
    <message><source>Show Position</source><translation>إظهار الموقع</translation></message>
    <message><source>Off</source><translation>إيقاف</translation></message>
    <message><source>On</source><translation>تشغيل</translation></message>
    <message><source>Autopan</source><translation>تتبع تلقائي</translation></message>
    <message><source>Navigation</source><translation>الملاحة</translation></message>
    <message><source>Compass</source><translation>البوصلة</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>النوع</translation></message>
    <message><source>Owner</source><translation>المالك</translation></message>
    <message><source>Created</source><translation>تاريخ الإنشاء</translation></message>
    <message><source>Last Modified</source><translation>آخر تعديل</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>م</translation></message>
    <message><source>km</source><translation>كم</translation></message>
</context>
</TS>

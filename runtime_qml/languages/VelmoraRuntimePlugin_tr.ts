<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="tr">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Konumu gizle</translation></message>
    <message><source>Show Position</source><translation>Konumu göster</translation></message>
    <message><source>Off</source><translation>Kapalı</translation></message>
    <message><source>On</source><translation>Açık</translation></message>
    <message><source>Autopan</source><translation>Konumu izle</translation></message>
    <message><source>Navigation</source><translation>Navigasyon</translation></message>
    <message><source>Compass</source><translation>Pusula</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Tür</translation></message>
    <message><source>Owner</source><translation>Sahip</translation></message>
    <message><source>Created</source><translation>Oluşturulma</translation></message>
    <message><source>Last Modified</source><translation>Son değişiklik</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

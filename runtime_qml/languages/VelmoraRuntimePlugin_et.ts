<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="et">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Peida asukoht</translation></message>
    <message><source>Show Position</source><translation>Näita asukohta</translation></message>
    <message><source>Off</source><translation>Väljas</translation></message>
    <message><source>On</source><translation>Sees</translation></message>
    <message><source>Autopan</source><translation>Jälgi asukohta</translation></message>
    <message><source>Navigation</source><translation>Navigeerimine</translation></message>
    <message><source>Compass</source><translation>Kompass</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Tüüp</translation></message>
    <message><source>Owner</source><translation>Omanik</translation></message>
    <message><source>Created</source><translation>Loodud</translation></message>
    <message><source>Last Modified</source><translation>Viimati muudetud</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="nl">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Positie verbergen</translation></message>
    <message><source>Show Position</source><translation>Positie tonen</translation></message>
    <message><source>Off</source><translation>Uit</translation></message>
    <message><source>On</source><translation>Aan</translation></message>
    <message><source>Autopan</source><translation>Positie volgen</translation></message>
    <message><source>Navigation</source><translation>Navigatie</translation></message>
    <message><source>Compass</source><translation>Kompas</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Type</translation></message>
    <message><source>Owner</source><translation>Eigenaar</translation></message>
    <message><source>Created</source><translation>Gemaakt</translation></message>
    <message><source>Last Modified</source><translation>Laatst gewijzigd</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

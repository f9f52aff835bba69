<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="de">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Position ausblenden</translation></message>
    <message><source>Show Position</source><translation>Position anzeigen</translation></message>
    <message><source>Off</source><translation>Aus</translation></message>
    <message><source>On</source><translation>Ein</translation></message>
    <message><source>Autopan</source><translation>Position folgen</translation></message>
    <message><source>Navigation</source><translation>Navigation</translation></message>
    <message><source>Compass</source><translation>Kompass</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Typ</translation></message>
    <message><source>Owner</source><translation>Besitzer</translation></message>
    <message><source>Created</source><translation>Erstellt</translation></message>
    <message><source>Last Modified</source><translation>Zuletzt geändert</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

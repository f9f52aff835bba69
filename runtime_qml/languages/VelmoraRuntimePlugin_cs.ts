<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="cs">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Skrýt polohu</translation></message>
    <message><source>Show Position</source><translation>Zobrazit polohu</translation></message>
    <message><source>Off</source><translation>Vypnuto</translation></message>
    <message><source>On</source><translation>Zapnuto</translation></message>
    <message><source>Autopan</source><translation>Sledovat polohu</translation></message>
    <message><source>Navigation</source><translation>Navigace</translation></message>
    <message><source>Compass</source><translation>Kompas</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Typ</translation></message>
    <message><source>Owner</source><translation>Vlastník</translation></message>
    <message><source>Created</source><translation>Vytvořeno</translation></message>
    <message><source>Last Modified</source><translation>Poslední změna</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="sv">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Dölj position</translation></message>
    <message><source>Show Position</source><translation>Visa position</translation></message>
    <message><source>Off</source><translation>Av</translation></message>
    <message><source>On</source><translation>På</translation></message>
    <message><source>Autopan</source><translation>Följ positionen</translation></message>
    <message><source>Navigation</source><translation>Navigering</translation></message>
    <message><source>Compass</source><translation>Kompass</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Typ</translation></message>
    <message><source>Owner</source><translation>Ägare</translation></message>
    <message><source>Created</source><translation>Skapad</translation></message>
    <message><source>Last Modified</source><translation>Senast ändrad</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

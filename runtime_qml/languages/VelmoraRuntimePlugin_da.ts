<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="da">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Skjul position</translation></message>
    <message><source>Show Position</source><translation>Vis position</translation></message>
    <message><source>Off</source><translation>Fra</translation></message>
    <message><source>On</source><translation>Til</translation></message>
    <message><source>Autopan</source><translation>Følg position</translation></message>
    <message><source>Navigation</source><translation>Navigation</translation></message>
    <message><source>Compass</source><translation>Kompas</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Type</translation></message>
    <message><source>Owner</source><translation>Ejer</translation></message>
    <message><source>Created</source><translation>Oprettet</translation></message>
    <message><source>Last Modified</source><translation>Senest ændret</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

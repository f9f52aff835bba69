<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="nb_NO">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Skjul posisjon</translation></message>
    <message><source>Show Position</source><translation>Vis posisjon</translation></message>
    <message><source>Off</source><translation>Av</translation></message>
    <message><source>On</source><translation>På</translation></message>
    <message><source>Autopan</source><translation>Følg posisjonen</translation></message>
    <message><source>Navigation</source><translation>Navigasjon</translation></message>
    <message><source>Compass</source><translation>Kompass</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Type</translation></message>
    <message><source>Owner</source><translation>Eier</translation></message>
    <message><source>Created</source><translation>Opprettet</translation></message>
    <message><source>Last Modified</source><translation>Sist endret</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

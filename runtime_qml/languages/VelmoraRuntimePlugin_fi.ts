<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="fi">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Piilota sijainti</translation></message>
    <message><source>Show Position</source><translation>Näytä sijainti</translation></message>
    <message><source>Off</source><translation>Pois</translation></message>
    <message><source>On</source><translation>Päällä</translation></message>
    <message><source>Autopan</source><translation>Seuraa sijaintia</translation></message>
    <message><source>Navigation</source><translation>Navigointi</translation></message>
    <message><source>Compass</source><translation>Kompassi</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Tyyppi</translation></message>
    <message><source>Owner</source><translation>Omistaja</translation></message>
    <message><source>Created</source><translation>Luotu</translation></message>
    <message><source>Last Modified</source><translation>Muokattu viimeksi</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

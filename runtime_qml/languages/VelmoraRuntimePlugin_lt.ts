<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="lt">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Slėpti padėtį</translation></message>
    <message><source>Show Position</source><translation>Rodyti padėtį</translation></message>
    <message><source>Off</source><translation>Išjungta</translation></message>
    <message><source>On</source><translation>Įjungta</translation></message>
    <message><source>Autopan</source><translation>Sekti padėtį</translation></message>
    <message><source>Navigation</source><translation>Navigacija</translation></message>
    <message><source>Compass</source><translation>Kompasas</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Tipas</translation></message>
    <message><source>Owner</source><translation>Savininkas</translation></message>
    <message><source>Created</source><translation>Sukurta</translation></message>
    <message><source>Last Modified</source><translation>Paskutinį kartą keista</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="sr">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Sakrij položaj</translation></message>
    <message><source>Show Position</source><translation>Prikaži položaj</translation></message>
    <message><source>Off</source><translation>Isključeno</translation></message>
    <message><source>On</source><translation>Uključeno</translation></message>
    <message><source>Autopan</source><translation>Prati položaj</translation></message>
    <message><source>Navigation</source><translation>Navigacija</translation></message>
    <message><source>Compass</source><translation>Kompas</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Tip</translation></message>
    <message><source>Owner</source><translation>Vlasnik</translation></message>
    <message><source>Created</source><translation>Kreirano</translation></message>
    <message><source>Last Modified</source><translation>Poslednja izmena</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

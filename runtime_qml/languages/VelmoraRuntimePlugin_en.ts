<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="en">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Hide Position</translation></message>
    <message><source>Show Position</source><translation>Show Position</translation></message>
    <message><source>Off</source><translation>Off</translation></message>
    <message><source>On</source><translation>On</translation></message>
    <message><source>Autopan</source><translation>Autopan</translation></message>
    <message><source>Navigation</source><translation>Navigation</translation></message>
    <message><source>Compass</source><translation>Compass</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Type</translation></message>
    <message><source>Owner</source><translation>Owner</translation></message>
    <message><source>Created</source><translation>Created</translation></message>
    <message><source>Last Modified</source><translation>Last Modified</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

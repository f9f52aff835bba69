<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ro">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Ascunde poziția</translation></message>
    <message><source>Show Position</source><translation>Afișează poziția</translation></message>
    <message><source>Off</source><translation>Oprit</translation></message>
    <message><source>On</source><translation>Pornit</translation></message>
    <message><source>Autopan</source><translation>Urmărește poziția</translation></message>
    <message><source>Navigation</source><translation>Navigare</translation></message>
    <message><source>Compass</source><translation>Busolă</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Tip</translation></message>
    <message><source>Owner</source><translation>Proprietar</translation></message>
    <message><source>Created</source><translation>Creat</translation></message>
    <message><source>Last Modified</source><translation>Ultima modificare</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

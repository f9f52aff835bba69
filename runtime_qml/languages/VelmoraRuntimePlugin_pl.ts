<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="pl">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Ukryj położenie</translation></message>
    <message><source>Show Position</source><translation>Pokaż położenie</translation></message>
    <message><source>Off</source><translation>Wyłączone</translation></message>
    <message><source>On</source><translation>Włączone</translation></message>
    <message><source>Autopan</source><translation>Śledź położenie</translation></message>
    <message><source>Navigation</source><translation>Nawigacja</translation></message>
    <message><source>Compass</source><translation>Kompas</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Typ</translation></message>
    <message><source>Owner</source><translation>Właściciel</translation></message>
    <message><source>Created</source><translation>Utworzono</translation></message>
    <message><source>Last Modified</source><translation>Ostatnia zmiana</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="lv">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Slēpt atrašanās vietu</translation></message>
    <message><source>Show Position</source><translation>Rādīt atrašanās vietu</translation></message>
    <message><source>Off</source><translation>Izslēgts</translation></message>
    <message><source>On</source><translation>Ieslēgts</translation></message>
    <message><source>Autopan</source><translation>Sekot atrašanās vietai</translation></message>
    <message><source>Navigation</source><translation>Navigācija</translation></message>
    <message><source>Compass</source><translation>Kompass</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Veids</translation></message>
    <message><source>Owner</source><translation>Īpašnieks</translation></message>
    <message><source>Created</source><translation>Izveidots</translation></message>
    <message><source>Last Modified</source><translation>Pēdējoreiz mainīts</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

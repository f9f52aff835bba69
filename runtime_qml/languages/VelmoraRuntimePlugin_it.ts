<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="it">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Nascondi posizione</translation></message>
    <message><source>Show Position</source><translation>Mostra posizione</translation></message>
    <message><source>Off</source><translation>Disattivato</translation></message>
    <message><source>On</source><translation>Attivato</translation></message>
    <message><source>Autopan</source><translation>Segui la posizione</translation></message>
    <message><source>Navigation</source><translation>Navigazione</translation></message>
    <message><source>Compass</source><translation>Bussola</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Tipo</translation></message>
    <message><source>Owner</source><translation>Proprietario</translation></message>
    <message><source>Created</source><translation>Creato</translation></message>
    <message><source>Last Modified</source><translation>Ultima modifica</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

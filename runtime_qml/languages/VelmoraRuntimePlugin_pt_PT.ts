<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="pt_PT">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Ocultar posição</translation></message>
    <message><source>Show Position</source><translation>Mostrar posição</translation></message>
    <message><source>Off</source><translation>Desligado</translation></message>
    <message><source>On</source><translation>Ligado</translation></message>
    <message><source>Autopan</source><translation>Seguir a posição</translation></message>
    <message><source>Navigation</source><translation>Navegação</translation></message>
    <message><source>Compass</source><translation>Bússola</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Tipo</translation></message>
    <message><source>Owner</source><translation>Proprietário</translation></message>
    <message><source>Created</source><translation>Criado</translation></message>
    <message><source>Last Modified</source><translation>Última alteração</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

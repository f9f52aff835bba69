<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="es">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Ocultar posición</translation></message>
    <message><source>Show Position</source><translation>Mostrar posición</translation></message>
    <message><source>Off</source><translation>Desactivado</translation></message>
    <message><source>On</source><translation>Activado</translation></message>
    <message><source>Autopan</source><translation>Seguir la posición</translation></message>
    <message><source>Navigation</source><translation>Navegación</translation></message>
    <message><source>Compass</source><translation>Brújula</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Tipo</translation></message>
    <message><source>Owner</source><translation>Propietario</translation></message>
    <message><source>Created</source><translation>Creado</translation></message>
    <message><source>Last Modified</source><translation>Última modificación</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

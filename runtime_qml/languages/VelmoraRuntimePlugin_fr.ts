<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="fr">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Masquer la position</translation></message>
    <message><source>Show Position</source><translation>Afficher la position</translation></message>
    <message><source>Off</source><translation>Désactivé</translation></message>
    <message><source>On</source><translation>Activé</translation></message>
    <message><source>Autopan</source><translation>Suivre la position</translation></message>
    <message><source>Navigation</source><translation>Navigation</translation></message>
    <message><source>Compass</source><translation>Boussole</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Type</translation></message>
    <message><source>Owner</source><translation>Propriétaire</translation></message>
    <message><source>Created</source><translation>Création</translation></message>
    <message><source>Last Modified</source><translation>Dernière modification</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>m</translation></message>
    <message><source>km</source><translation>km</translation></message>
</context>
</TS>

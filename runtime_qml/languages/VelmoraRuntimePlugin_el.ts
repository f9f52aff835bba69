<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="el">
<context>
    <name>PositionDisplayButton</name>
    <message><source>Hide Position</source><translation>Απόκρυψη θέσης</translation></message>
    <message><source>Show Position</source><translation>Εμφάνιση θέσης</translation></message>
    <message><source>Off</source><translation>Ανενεργό</translation></message>
    <message><source>On</source><translation>Ενεργό</translation></message>
    <message><source>Autopan</source><translation>Παρακολούθηση θέσης</translation></message>
    <message><source>Navigation</source><translation>Πλοήγηση</translation></message>
    <message><source>Compass</source><translation>Πυξίδα</translation></message>
</context>
<context>
    <name>PortalItemsView</name>
    <message><source>Type</source><translation>Τύπος</translation></message>
    <message><source>Owner</source><translation>Κάτοχος</translation></message>
    <message><source>Created</source><translation>Δημιουργήθηκε</translation></message>
    <message><source>Last Modified</source><translation>Τελευταία τροποποίηση</translation></message>
</context>
<context>
    <name>ScaleBar</name>
    <message><source>m</source><translation>μ.</translation></message>
    <message><source>km</source><translation>χλμ.</translation></message>
</context>
</TS>

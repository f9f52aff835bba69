<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="el">
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Φλας</translation></message>
    <message><source>White Balance</source><translation>Ισορροπία λευκού</translation></message>
    <message><source>Contrast</source><translation>Αντίθεση</translation></message>
    <message><source>Saturation</source><translation>Κορεσμός</translation></message>
    <message><source>Sharpening</source><translation>Ευκρίνεια</translation></message>
    <message><source>Orientation</source><translation>Προσανατολισμός</translation></message>
    <message><source>Orientation:</source><translation>Προσανατολισμός:</translation></message>
    <message><source>Camera</source><translation>Κάμερα</translation></message>
    <message><source>Auto</source><translation>Αυτόματο</translation></message>
    <message><source>Off</source><translation>Ανενεργό</translation></message>
    <message><source>Red Eye</source><translation>Κόκκινα μάτια</translation></message>
    <message><source>Fill</source><translation>Συμπληρωματικό</translation></message>
    <message><source>Sunlight</source><translation>Ηλιοφάνεια</translation></message>
    <message><source>Cloudy</source><translation>Συννεφιά</translation></message>
    <message><source>Tungsten</source><translation>Πυρακτώσεως</translation></message>
    <message><source>Fluorescent</source><translation>Φθορισμού</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Λήψη</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Εικόνες</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="el">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Απόλυτη πίεση</translation></message>
    <message><source>Air Density</source><translation>Πυκνότητα αέρα</translation></message>
    <message><source>Air Flow</source><translation>Ροή αέρα</translation></message>
    <message><source>Air Velocity</source><translation>Ταχύτητα αέρα</translation></message>
    <message><source>Altitude</source><translation>Υψόμετρο</translation></message>
    <message><source>Barometric Pressure</source><translation>Βαρομετρική πίεση</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Μαγνητική κατεύθυνση πυξίδας</translation></message>
    <message><source>Compass True Direction</source><translation>Αληθής κατεύθυνση πυξίδας</translation></message>
    <message><source>Concrete Temperature</source><translation>Θερμοκρασία σκυροδέματος</translation></message>
    <message><source>Crosswind</source><translation>Πλευρικός άνεμος</translation></message>
    <message><source>Date</source><translation>Ημερομηνία</translation></message>
    <message><source>Density Altitude</source><translation>Υψόμετρο πυκνότητας</translation></message>
    <message><source>Dew Point</source><translation>Σημείο δρόσου</translation></message>
    <message><source>Evaporation Rate</source><translation>Ρυθμός εξάτμισης</translation></message>
    <message><source>Globe Temperature</source><translation>Θερμοκρασία σφαίρας</translation></message>
    <message><source>Headwind</source><translation>Αντίθετος άνεμος</translation></message>
    <message><source>Heat Index</source><translation>Δείκτης θερμότητας</translation></message>
    <message><source>Humidity Ratio</source><translation>Λόγος υγρασίας</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Μέση θερμοκρασία ακτινοβολίας</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Φυσική θερμοκρασία υγρού βολβού</translation></message>
    <message><source>Relative Air Density</source><translation>Σχετική πυκνότητα αέρα</translation></message>
    <message><source>Relative Humidity</source><translation>Σχετική υγρασία</translation></message>
    <message><source>Temperature</source><translation>Θερμοκρασία</translation></message>
    <message><source>Thermal Work Limit</source><translation>Θερμικό όριο εργασίας</translation></message>
    <message><source>Unknown</source><translation>Άγνωστο</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Θερμοκρασία υγρού βολβού και σφαίρας</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Θερμοκρασία υγρού βολβού</translation></message>
    <message><source>Wind Chill</source><translation>Ψύξη λόγω ανέμου</translation></message>
    <message><source>Wind Speed</source><translation>Ταχύτητα ανέμου</translation></message>
</context>
</TS>

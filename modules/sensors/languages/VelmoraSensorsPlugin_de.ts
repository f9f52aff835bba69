<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="de">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Absoluter Druck</translation></message>
    <message><source>Air Density</source><translation>Luftdichte</translation></message>
    <message><source>Air Flow</source><translation>Luftstrom</translation></message>
    <message><source>Air Velocity</source><translation>Luftgeschwindigkeit</translation></message>
    <message><source>Altitude</source><translation>Höhe</translation></message>
    <message><source>Barometric Pressure</source><translation>Luftdruck</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Magnetische Kompassrichtung</translation></message>
    <message><source>Compass True Direction</source><translation>Geografische Kompassrichtung</translation></message>
    <message><source>Concrete Temperature</source><translation>Betontemperatur</translation></message>
    <message><source>Crosswind</source><translation>Seitenwind</translation></message>
    <message><source>Date</source><translation>Datum</translation></message>
    <message><source>Density Altitude</source><translation>Dichtehöhe</translation></message>
    <message><source>Dew Point</source><translation>Taupunkt</translation></message>
    <message><source>Evaporation Rate</source><translation>Verdunstungsrate</translation></message>
    <message><source>Globe Temperature</source><translation>Globetemperatur</translation></message>
    <message><source>Headwind</source><translation>Gegenwind</translation></message>
    <message><source>Heat Index</source><translation>Hitzeindex</translation></message>
    <message><source>Humidity Ratio</source><translation>Mischungsverhältnis</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Mittlere Strahlungstemperatur</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Natürliche Feuchtkugeltemperatur</translation></message>
    <message><source>Relative Air Density</source><translation>Relative Luftdichte</translation></message>
    <message><source>Relative Humidity</source><translation>Relative Luftfeuchtigkeit</translation></message>
    <message><source>Temperature</source><translation>Temperatur</translation></message>
    <message><source>Thermal Work Limit</source><translation>Thermische Arbeitsgrenze</translation></message>
    <message><source>Unknown</source><translation>Unbekannt</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Feuchtkugel-Globetemperatur</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Feuchtkugeltemperatur</translation></message>
    <message><source>Wind Chill</source><translation>Windkühle</translation></message>
    <message><source>Wind Speed</source><translation>Windgeschwindigkeit</translation></message>
</context>
</TS>

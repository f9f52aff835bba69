<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="hr">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Apsolutni tlak</translation></message>
    <message><source>Air Density</source><translation>Gustoća zraka</translation></message>
    <message><source>Air Flow</source><translation>Protok zraka</translation></message>
    <message><source>Air Velocity</source><translation>Brzina zraka</translation></message>
    <message><source>Altitude</source><translation>Nadmorska visina</translation></message>
    <message><source>Barometric Pressure</source><translation>Atmosferski tlak</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Magnetski smjer kompasa</translation></message>
    <message><source>Compass True Direction</source><translation>Pravi smjer kompasa</translation></message>
    <message><source>Concrete Temperature</source><translation>Temperatura betona</translation></message>
    <message><source>Crosswind</source><translation>Bočni vjetar</translation></message>
    <message><source>Date</source><translation>Datum</translation></message>
    <message><source>Density Altitude</source><translation>Visina po gustoći</translation></message>
    <message><source>Dew Point</source><translation>Rosište</translation></message>
    <message><source>Evaporation Rate</source><translation>Brzina isparavanja</translation></message>
    <message><source>Globe Temperature</source><translation>Temperatura globus-termometra</translation></message>
    <message><source>Headwind</source><translation>Čeoni vjetar</translation></message>
    <message><source>Heat Index</source><translation>Toplinski indeks</translation></message>
    <message><source>Humidity Ratio</source><translation>Omjer vlage</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Srednja temperatura zračenja</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Prirodna temperatura vlažnog termometra</translation></message>
    <message><source>Relative Air Density</source><translation>Relativna gustoća zraka</translation></message>
    <message><source>Relative Humidity</source><translation>Relativna vlažnost</translation></message>
    <message><source>Temperature</source><translation>Temperatura</translation></message>
    <message><source>Thermal Work Limit</source><translation>Toplinska granica rada</translation></message>
    <message><source>Unknown</source><translation>Nepoznato</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Temperatura vlažnog i globus-termometra</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Temperatura vlažnog termometra</translation></message>
    <message><source>Wind Chill</source><translation>Hlađenje vjetrom</translation></message>
    <message><source>Wind Speed</source><translation>Brzina vjetra</translation></message>
</context>
</TS>

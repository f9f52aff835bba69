<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="nl">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Absolute druk</translation></message>
    <message><source>Air Density</source><translation>Luchtdichtheid</translation></message>
    <message><source>Air Flow</source><translation>Luchtstroom</translation></message>
    <message><source>Air Velocity</source><translation>Luchtsnelheid</translation></message>
    <message><source>Altitude</source><translation>Hoogte</translation></message>
    <message><source>Barometric Pressure</source><translation>Luchtdruk</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Magnetische kompasrichting</translation></message>
    <message><source>Compass True Direction</source><translation>Ware kompasrichting</translation></message>
    <message><source>Concrete Temperature</source><translation>Betontemperatuur</translation></message>
    <message><source>Crosswind</source><translation>Zijwind</translation></message>
    <message><source>Date</source><translation>Datum</translation></message>
    <message><source>Density Altitude</source><translation>Dichtheidshoogte</translation></message>
    <message><source>Dew Point</source><translation>Dauwpunt</translation></message>
    <message><source>Evaporation Rate</source><translation>Verdampingssnelheid</translation></message>
    <message><source>Globe Temperature</source><translation>Globetemperatuur</translation></message>
    <message><source>Headwind</source><translation>Tegenwind</translation></message>
    <message><source>Heat Index</source><translation>Hitte-index</translation></message>
    <message><source>Humidity Ratio</source><translation>Mengverhouding</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Gemiddelde stralingstemperatuur</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Natuurlijke natteboltemperatuur</translation></message>
    <message><source>Relative Air Density</source><translation>Relatieve luchtdichtheid</translation></message>
    <message><source>Relative Humidity</source><translation>Relatieve luchtvochtigheid</translation></message>
    <message><source>Temperature</source><translation>Temperatuur</translation></message>
    <message><source>Thermal Work Limit</source><translation>Thermische werklimiet</translation></message>
    <message><source>Unknown</source><translation>Onbekend</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Nattebol-globetemperatuur</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Natteboltemperatuur</translation></message>
    <message><source>Wind Chill</source><translation>Gevoelstemperatuur</translation></message>
    <message><source>Wind Speed</source><translation>Windsnelheid</translation></message>
</context>
</TS>

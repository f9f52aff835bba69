<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="sv">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Absolut tryck</translation></message>
    <message><source>Air Density</source><translation>Luftdensitet</translation></message>
    <message><source>Air Flow</source><translation>Luftflöde</translation></message>
    <message><source>Air Velocity</source><translation>Lufthastighet</translation></message>
    <message><source>Altitude</source><translation>Höjd</translation></message>
    <message><source>Barometric Pressure</source><translation>Lufttryck</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Magnetisk kompassriktning</translation></message>
    <message><source>Compass True Direction</source><translation>Sann kompassriktning</translation></message>
    <message><source>Concrete Temperature</source><translation>Betongtemperatur</translation></message>
    <message><source>Crosswind</source><translation>Sidvind</translation></message>
    <message><source>Date</source><translation>Datum</translation></message>
    <message><source>Density Altitude</source><translation>Densitetshöjd</translation></message>
    <message><source>Dew Point</source><translation>Daggpunkt</translation></message>
    <message><source>Evaporation Rate</source><translation>Avdunstningshastighet</translation></message>
    <message><source>Globe Temperature</source><translation>Globtemperatur</translation></message>
    <message><source>Headwind</source><translation>Motvind</translation></message>
    <message><source>Heat Index</source><translation>Värmeindex</translation></message>
    <message><source>Humidity Ratio</source><translation>Fuktkvot</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Medelstrålningstemperatur</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Naturlig våttemperatur</translation></message>
    <message><source>Relative Air Density</source><translation>Relativ luftdensitet</translation></message>
    <message><source>Relative Humidity</source><translation>Relativ luftfuktighet</translation></message>
    <message><source>Temperature</source><translation>Temperatur</translation></message>
    <message><source>Thermal Work Limit</source><translation>Termisk arbetsgräns</translation></message>
    <message><source>Unknown</source><translation>Okänd</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Våt globtemperatur</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Våttemperatur</translation></message>
    <message><source>Wind Chill</source><translation>Vindkyla</translation></message>
    <message><source>Wind Speed</source><translation>Vindhastighet</translation></message>
</context>
</TS>

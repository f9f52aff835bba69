<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="cs">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation type="unfinished"/></message>
    <message><source>Air Density</source><translation>Hustota vzduchu</translation></message>
    <message><source>Air Flow</source><translation type="unfinished"/></message>
    <message><source>Air Velocity</source><translation type="unfinished"/></message>
    <message><source>Altitude</source><translation>Nadmořská výška</translation></message>
    <message><source>Barometric Pressure</source><translation>Atmosférický tlak</translation></message>
    <message><source>Compass Magnetic Direction</source><translation type="unfinished"/></message>
    <message><source>Compass True Direction</source><translation type="unfinished"/></message>
    <message><source>Concrete Temperature</source><translation type="unfinished"/></message>
    <message><source>Crosswind</source><translation>Boční vítr</translation></message>
    <message><source>Date</source><translation>Datum</translation></message>
    <message><source>Density Altitude</source><translation type="unfinished"/></message>
    <message><source>Dew Point</source><translation>Rosný bod</translation></message>
    <message><source>Evaporation Rate</source><translation type="unfinished"/></message>
    <message><source>Globe Temperature</source><translation type="unfinished"/></message>
    <message><source>Headwind</source><translation>Protivítr</translation></message>
    <message><source>Heat Index</source><translation type="unfinished"/></message>
    <message><source>Humidity Ratio</source><translation type="unfinished"/></message>
    <message><source>Mean Radiant Temperature</source><translation type="unfinished"/></message>
    <message><source>Natural Wet Bulb Temperature</source><translation type="unfinished"/></message>
    <message><source>Relative Air Density</source><translation type="unfinished"/></message>
    <message><source>Relative Humidity</source><translation>Relativní vlhkost</translation></message>
    <message><source>Temperature</source><translation>Teplota</translation></message>
    <message><source>Thermal Work Limit</source><translation type="unfinished"/></message>
    <message><source>Unknown</source><translation>Neznámé</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation type="unfinished"/></message>
    <message><source>Wet Bulb Temperature</source><translation type="unfinished"/></message>
    <message><source>Wind Chill</source><translation type="unfinished"/></message>
    <message><source>Wind Speed</source><translation>Rychlost větru</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="lt">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Absoliutusis slėgis</translation></message>
    <message><source>Air Density</source><translation>Oro tankis</translation></message>
    <message><source>Air Flow</source><translation>Oro srautas</translation></message>
    <message><source>Air Velocity</source><translation>Oro greitis</translation></message>
    <message><source>Altitude</source><translation>Aukštis</translation></message>
    <message><source>Barometric Pressure</source><translation>Atmosferos slėgis</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Magnetinė kompaso kryptis</translation></message>
    <message><source>Compass True Direction</source><translation>Tikroji kompaso kryptis</translation></message>
    <message><source>Concrete Temperature</source><translation>Betono temperatūra</translation></message>
    <message><source>Crosswind</source><translation>Šoninis vėjas</translation></message>
    <message><source>Date</source><translation>Data</translation></message>
    <message><source>Density Altitude</source><translation>Tankio aukštis</translation></message>
    <message><source>Dew Point</source><translation>Rasos taškas</translation></message>
    <message><source>Evaporation Rate</source><translation>Garavimo sparta</translation></message>
    <message><source>Globe Temperature</source><translation>Rutulio temperatūra</translation></message>
    <message><source>Headwind</source><translation>Priešpriešinis vėjas</translation></message>
    <message><source>Heat Index</source><translation>Karščio indeksas</translation></message>
    <message><source>Humidity Ratio</source><translation>Drėgmės santykis</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Vidutinė spinduliavimo temperatūra</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Natūrali drėgnojo termometro temperatūra</translation></message>
    <message><source>Relative Air Density</source><translation>Santykinis oro tankis</translation></message>
    <message><source>Relative Humidity</source><translation>Santykinė drėgmė</translation></message>
    <message><source>Temperature</source><translation>Temperatūra</translation></message>
    <message><source>Thermal Work Limit</source><translation>Šiluminė darbo riba</translation></message>
    <message><source>Unknown</source><translation>Nežinoma</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Drėgnojo termometro ir rutulio temperatūra</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Drėgnojo termometro temperatūra</translation></message>
    <message><source>Wind Chill</source><translation>Vėjo žvarba</translation></message>
    <message><source>Wind Speed</source><translation>Vėjo greitis</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="cs">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Absolutní tlak</translation></message>
    <message><source>Air Density</source><translation>Hustota vzduchu</translation></message>
    <message><source>Air Flow</source><translation>Průtok vzduchu</translation></message>
    <message><source>Air Velocity</source><translation>Rychlost vzduchu</translation></message>
    <message><source>Altitude</source><translation>Nadmořská výška</translation></message>
    <message><source>Barometric Pressure</source><translation>Atmosférický tlak</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Magnetický směr kompasu</translation></message>
    <message><source>Compass True Direction</source><translation>Zeměpisný směr kompasu</translation></message>
    <message><source>Concrete Temperature</source><translation>Teplota betonu</translation></message>
    <message><source>Crosswind</source><translation>Boční vítr</translation></message>
    <message><source>Date</source><translation>Datum</translation></message>
    <message><source>Density Altitude</source><translation>Hustotní výška</translation></message>
    <message><source>Dew Point</source><translation>Rosný bod</translation></message>
    <message><source>Evaporation Rate</source><translation>Rychlost odpařování</translation></message>
    <message><source>Globe Temperature</source><translation>Teplota kulového teploměru</translation></message>
    <message><source>Headwind</source><translation>Protivítr</translation></message>
    <message><source>Heat Index</source><translation>Teplotní index</translation></message>
    <message><source>Humidity Ratio</source><translation>Měrná vlhkost</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Střední radiační teplota</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Přirozená teplota vlhkého teploměru</translation></message>
    <message><source>Relative Air Density</source><translation>Relativní hustota vzduchu</translation></message>
    <message><source>Relative Humidity</source><translation>Relativní vlhkost</translation></message>
    <message><source>Temperature</source><translation>Teplota</translation></message>
    <message><source>Thermal Work Limit</source><translation>Limit tepelné pracovní zátěže</translation></message>
    <message><source>Unknown</source><translation>Neznámé</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Teplota vlhkého kulového teploměru</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Teplota vlhkého teploměru</translation></message>
    <message><source>Wind Chill</source><translation>Ochlazení větrem</translation></message>
    <message><source>Wind Speed</source><translation>Rychlost větru</translation></message>
</context>
</TS>

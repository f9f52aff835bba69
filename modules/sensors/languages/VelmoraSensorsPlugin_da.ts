<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="da">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Absolut tryk</translation></message>
    <message><source>Air Density</source><translation>Luftdensitet</translation></message>
    <message><source>Air Flow</source><translation>Luftstrøm</translation></message>
    <message><source>Air Velocity</source><translation>Lufthastighed</translation></message>
    <message><source>Altitude</source><translation>Højde</translation></message>
    <message><source>Barometric Pressure</source><translation>Lufttryk</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Magnetisk kompasretning</translation></message>
    <message><source>Compass True Direction</source><translation>Retvisende kompasretning</translation></message>
    <message><source>Concrete Temperature</source><translation>Betontemperatur</translation></message>
    <message><source>Crosswind</source><translation>Sidevind</translation></message>
    <message><source>Date</source><translation>Dato</translation></message>
    <message><source>Density Altitude</source><translation>Densitetshøjde</translation></message>
    <message><source>Dew Point</source><translation>Dugpunkt</translation></message>
    <message><source>Evaporation Rate</source><translation>Fordampningshastighed</translation></message>
    <message><source>Globe Temperature</source><translation>Globetemperatur</translation></message>
    <message><source>Headwind</source><translation>Modvind</translation></message>
    <message><source>Heat Index</source><translation>Varmeindeks</translation></message>
    <message><source>Humidity Ratio</source><translation>Fugtindhold</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Middelstrålingstemperatur</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Naturlig vådtemperatur</translation></message>
    <message><source>Relative Air Density</source><translation>Relativ luftdensitet</translation></message>
    <message><source>Relative Humidity</source><translation>Relativ luftfugtighed</translation></message>
    <message><source>Temperature</source><translation>Temperatur</translation></message>
    <message><source>Thermal Work Limit</source><translation>Termisk arbejdsgrænse</translation></message>
    <message><source>Unknown</source><translation>Ukendt</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Våd globetemperatur</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Vådtemperatur</translation></message>
    <message><source>Wind Chill</source><translation>Vindafkøling</translation></message>
    <message><source>Wind Speed</source><translation>Vindhastighed</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="nb_NO">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Absolutt trykk</translation></message>
    <message><source>Air Density</source><translation>Lufttetthet</translation></message>
    <message><source>Air Flow</source><translation>Luftstrøm</translation></message>
    <message><source>Air Velocity</source><translation>Lufthastighet</translation></message>
    <message><source>Altitude</source><translation>Høyde</translation></message>
    <message><source>Barometric Pressure</source><translation>Lufttrykk</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Magnetisk kompassretning</translation></message>
    <message><source>Compass True Direction</source><translation>Sann kompassretning</translation></message>
    <message><source>Concrete Temperature</source><translation>Betongtemperatur</translation></message>
    <message><source>Crosswind</source><translation>Sidevind</translation></message>
    <message><source>Date</source><translation>Dato</translation></message>
    <message><source>Density Altitude</source><translation>Tetthetshøyde</translation></message>
    <message><source>Dew Point</source><translation>Duggpunkt</translation></message>
    <message><source>Evaporation Rate</source><translation>Fordampningshastighet</translation></message>
    <message><source>Globe Temperature</source><translation>Globetemperatur</translation></message>
    <message><source>Headwind</source><translation>Motvind</translation></message>
    <message><source>Heat Index</source><translation>Varmeindeks</translation></message>
    <message><source>Humidity Ratio</source><translation>Fuktinnhold</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Midlere strålingstemperatur</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Naturlig våttemperatur</translation></message>
    <message><source>Relative Air Density</source><translation>Relativ lufttetthet</translation></message>
    <message><source>Relative Humidity</source><translation>Relativ luftfuktighet</translation></message>
    <message><source>Temperature</source><translation>Temperatur</translation></message>
    <message><source>Thermal Work Limit</source><translation>Termisk arbeidsgrense</translation></message>
    <message><source>Unknown</source><translation>Ukjent</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Våt globetemperatur</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Våttemperatur</translation></message>
    <message><source>Wind Chill</source><translation>Vindavkjøling</translation></message>
    <message><source>Wind Speed</source><translation>Vindhastighet</translation></message>
</context>
</TS>

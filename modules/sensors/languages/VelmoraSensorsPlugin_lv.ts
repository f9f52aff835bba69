<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="lv">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Absolūtais spiediens</translation></message>
    <message><source>Air Density</source><translation>Gaisa blīvums</translation></message>
    <message><source>Air Flow</source><translation>Gaisa plūsma</translation></message>
    <message><source>Air Velocity</source><translation>Gaisa ātrums</translation></message>
    <message><source>Altitude</source><translation>Augstums</translation></message>
    <message><source>Barometric Pressure</source><translation>Atmosfēras spiediens</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Kompasa magnētiskais virziens</translation></message>
    <message><source>Compass True Direction</source><translation>Kompasa patiesais virziens</translation></message>
    <message><source>Concrete Temperature</source><translation>Betona temperatūra</translation></message>
    <message><source>Crosswind</source><translation>Sānvējš</translation></message>
    <message><source>Date</source><translation>Datums</translation></message>
    <message><source>Density Altitude</source><translation>Blīvuma augstums</translation></message>
    <message><source>Dew Point</source><translation>Rasas punkts</translation></message>
    <message><source>Evaporation Rate</source><translation>Iztvaikošanas ātrums</translation></message>
    <message><source>Globe Temperature</source><translation>Lodes temperatūra</translation></message>
    <message><source>Headwind</source><translation>Pretvējš</translation></message>
    <message><source>Heat Index</source><translation>Karstuma indekss</translation></message>
    <message><source>Humidity Ratio</source><translation>Mitruma saturs</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Vidējā starojuma temperatūra</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Dabiskā mitrā termometra temperatūra</translation></message>
    <message><source>Relative Air Density</source><translation>Relatīvais gaisa blīvums</translation></message>
    <message><source>Relative Humidity</source><translation>Relatīvais mitrums</translation></message>
    <message><source>Temperature</source><translation>Temperatūra</translation></message>
    <message><source>Thermal Work Limit</source><translation>Termiskā darba robeža</translation></message>
    <message><source>Unknown</source><translation>Nezināms</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Mitrā termometra un lodes temperatūra</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Mitrā termometra temperatūra</translation></message>
    <message><source>Wind Chill</source><translation>Vēja dzesējums</translation></message>
    <message><source>Wind Speed</source><translation>Vēja ātrums</translation></message>
</context>
</TS>

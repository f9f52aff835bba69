<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="et">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Absoluutne rõhk</translation></message>
    <message><source>Air Density</source><translation>Õhu tihedus</translation></message>
    <message><source>Air Flow</source><translation>Õhuvool</translation></message>
    <message><source>Air Velocity</source><translation>Õhu kiirus</translation></message>
    <message><source>Altitude</source><translation>Kõrgus</translation></message>
    <message><source>Barometric Pressure</source><translation>Õhurõhk</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Kompassi magnetiline suund</translation></message>
    <message><source>Compass True Direction</source><translation>Kompassi tõeline suund</translation></message>
    <message><source>Concrete Temperature</source><translation>Betooni temperatuur</translation></message>
    <message><source>Crosswind</source><translation>Külgtuul</translation></message>
    <message><source>Date</source><translation>Kuupäev</translation></message>
    <message><source>Density Altitude</source><translation>Tiheduskõrgus</translation></message>
    <message><source>Dew Point</source><translation>Kastepunkt</translation></message>
    <message><source>Evaporation Rate</source><translation>Aurustumiskiirus</translation></message>
    <message><source>Globe Temperature</source><translation>Keratermomeetri temperatuur</translation></message>
    <message><source>Headwind</source><translation>Vastutuul</translation></message>
    <message><source>Heat Index</source><translation>Kuumaindeks</translation></message>
    <message><source>Humidity Ratio</source><translation>Niiskussisaldus</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Keskmine kiirgustemperatuur</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Loomulik märgtermomeetri temperatuur</translation></message>
    <message><source>Relative Air Density</source><translation>Õhu suhteline tihedus</translation></message>
    <message><source>Relative Humidity</source><translation>Suhteline õhuniiskus</translation></message>
    <message><source>Temperature</source><translation>Temperatuur</translation></message>
    <message><source>Thermal Work Limit</source><translation>Termiline tööpiir</translation></message>
    <message><source>Unknown</source><translation>Tundmatu</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Märg-keratermomeetri temperatuur</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Märgtermomeetri temperatuur</translation></message>
    <message><source>Wind Chill</source><translation>Tuulekülm</translation></message>
    <message><source>Wind Speed</source><translation>Tuule kiirus</translation></message>
</context>
</TS>

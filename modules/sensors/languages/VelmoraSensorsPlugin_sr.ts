<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="sr">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Apsolutni pritisak</translation></message>
    <message><source>Air Density</source><translation>Густина ваздуха</translation></message>
    <message><source>Air Flow</source><translation>Protok vazduha</translation></message>
    <message><source>Air Velocity</source><translation>Brzina vazduha</translation></message>
    <message><source>Altitude</source><translation>Надморска висина</translation></message>
    <message><source>Barometric Pressure</source><translation>Атмосферски притисак</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Magnetni pravac kompasa</translation></message>
    <message><source>Compass True Direction</source><translation>Pravi pravac kompasa</translation></message>
    <message><source>Concrete Temperature</source><translation>Temperatura betona</translation></message>
    <message><source>Crosswind</source><translation>Бочни ветар</translation></message>
    <message><source>Date</source><translation>Датум</translation></message>
    <message><source>Density Altitude</source><translation>Visina po gustini</translation></message>
    <message><source>Dew Point</source><translation>Тачка росе</translation></message>
    <message><source>Evaporation Rate</source><translation>Brzina isparavanja</translation></message>
    <message><source>Globe Temperature</source><translation>Temperatura globus-termometra</translation></message>
    <message><source>Headwind</source><translation>Чеони ветар</translation></message>
    <message><source>Heat Index</source><translation>Toplotni indeks</translation></message>
    <message><source>Humidity Ratio</source><translation>Odnos vlage</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Srednja temperatura zračenja</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Prirodna temperatura vlažnog termometra</translation></message>
    <message><source>Relative Air Density</source><translation>Relativna gustina vazduha</translation></message>
    <message><source>Relative Humidity</source><translation>Релативна влажност</translation></message>
    <message><source>Temperature</source><translation>Температура</translation></message>
    <message><source>Thermal Work Limit</source><translation>Toplotna granica rada</translation></message>
    <message><source>Unknown</source><translation>Непознато</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Temperatura vlažnog i globus-termometra</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Temperatura vlažnog termometra</translation></message>
    <message><source>Wind Chill</source><translation>Hlađenje vetrom</translation></message>
    <message><source>Wind Speed</source><translation>Брзина ветра</translation></message>
</context>
</TS>

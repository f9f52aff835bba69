<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="fi">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Absoluuttinen paine</translation></message>
    <message><source>Air Density</source><translation>Ilman tiheys</translation></message>
    <message><source>Air Flow</source><translation>Ilmavirta</translation></message>
    <message><source>Air Velocity</source><translation>Ilman nopeus</translation></message>
    <message><source>Altitude</source><translation>Korkeus</translation></message>
    <message><source>Barometric Pressure</source><translation>Ilmanpaine</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Kompassin magneettinen suunta</translation></message>
    <message><source>Compass True Direction</source><translation>Kompassin tosisuunta</translation></message>
    <message><source>Concrete Temperature</source><translation>Betonin lämpötila</translation></message>
    <message><source>Crosswind</source><translation>Sivutuuli</translation></message>
    <message><source>Date</source><translation>Päivämäärä</translation></message>
    <message><source>Density Altitude</source><translation>Tiheyskorkeus</translation></message>
    <message><source>Dew Point</source><translation>Kastepiste</translation></message>
    <message><source>Evaporation Rate</source><translation>Haihtumisnopeus</translation></message>
    <message><source>Globe Temperature</source><translation>Pallolämpötila</translation></message>
    <message><source>Headwind</source><translation>Vastatuuli</translation></message>
    <message><source>Heat Index</source><translation>Helleindeksi</translation></message>
    <message><source>Humidity Ratio</source><translation>Kosteussuhde</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Keskimääräinen säteilylämpötila</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Luonnollinen märkälämpötila</translation></message>
    <message><source>Relative Air Density</source><translation>Ilman suhteellinen tiheys</translation></message>
    <message><source>Relative Humidity</source><translation>Suhteellinen kosteus</translation></message>
    <message><source>Temperature</source><translation>Lämpötila</translation></message>
    <message><source>Thermal Work Limit</source><translation>Lämpötyöraja</translation></message>
    <message><source>Unknown</source><translation>Tuntematon</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Märkäpallolämpötila</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Märkälämpötila</translation></message>
    <message><source>Wind Chill</source><translation>Pakkasen purevuus</translation></message>
    <message><source>Wind Speed</source><translation>Tuulen nopeus</translation></message>
</context>
</TS>

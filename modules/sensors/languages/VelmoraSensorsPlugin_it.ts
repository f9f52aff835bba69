<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="it">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Pressione assoluta</translation></message>
    <message><source>Air Density</source><translation>Densità dell'aria</translation></message>
    <message><source>Air Flow</source><translation>Portata d’aria</translation></message>
    <message><source>Air Velocity</source><translation>Velocità dell’aria</translation></message>
    <message><source>Altitude</source><translation>Altitudine</translation></message>
    <message><source>Barometric Pressure</source><translation>Pressione barometrica</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Direzione magnetica della bussola</translation></message>
    <message><source>Compass True Direction</source><translation>Direzione vera della bussola</translation></message>
    <message><source>Concrete Temperature</source><translation>Temperatura del calcestruzzo</translation></message>
    <message><source>Crosswind</source><translation>Vento al traverso</translation></message>
    <message><source>Date</source><translation>Data</translation></message>
    <message><source>Density Altitude</source><translation>Altitudine di densità</translation></message>
    <message><source>Dew Point</source><translation>Punto di rugiada</translation></message>
    <message><source>Evaporation Rate</source><translation>Tasso di evaporazione</translation></message>
    <message><source>Globe Temperature</source><translation>Temperatura del globo</translation></message>
    <message><source>Headwind</source><translation>Vento contrario</translation></message>
    <message><source>Heat Index</source><translation>Indice di calore</translation></message>
    <message><source>Humidity Ratio</source><translation>Rapporto di umidità</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Temperatura media radiante</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Temperatura naturale di bulbo umido</translation></message>
    <message><source>Relative Air Density</source><translation>Densità relativa dell’aria</translation></message>
    <message><source>Relative Humidity</source><translation>Umidità relativa</translation></message>
    <message><source>Temperature</source><translation>Temperatura</translation></message>
    <message><source>Thermal Work Limit</source><translation>Limite termico di lavoro</translation></message>
    <message><source>Unknown</source><translation>Sconosciuto</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Temperatura di bulbo umido e globo</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Temperatura di bulbo umido</translation></message>
    <message><source>Wind Chill</source><translation>Raffreddamento da vento</translation></message>
    <message><source>Wind Speed</source><translation>Velocità del vento</translation></message>
</context>
</TS>

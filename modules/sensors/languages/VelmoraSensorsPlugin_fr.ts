<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="fr">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>Pression absolue</translation></message>
    <message><source>Air Density</source><translation>Masse volumique de l'air</translation></message>
    <message><source>Air Flow</source><translation>Débit d’air</translation></message>
    <message><source>Air Velocity</source><translation>Vitesse de l’air</translation></message>
    <message><source>Altitude</source><translation>Altitude</translation></message>
    <message><source>Barometric Pressure</source><translation>Pression atmosphérique</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>Cap magnétique</translation></message>
    <message><source>Compass True Direction</source><translation>Cap vrai</translation></message>
    <message><source>Concrete Temperature</source><translation>Température du béton</translation></message>
    <message><source>Crosswind</source><translation>Vent de travers</translation></message>
    <message><source>Date</source><translation>Date</translation></message>
    <message><source>Density Altitude</source><translation>Altitude-densité</translation></message>
    <message><source>Dew Point</source><translation>Point de rosée</translation></message>
    <message><source>Evaporation Rate</source><translation>Taux d’évaporation</translation></message>
    <message><source>Globe Temperature</source><translation>Température de globe</translation></message>
    <message><source>Headwind</source><translation>Vent de face</translation></message>
    <message><source>Heat Index</source><translation>Indice de chaleur</translation></message>
    <message><source>Humidity Ratio</source><translation>Rapport de mélange</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>Température moyenne de rayonnement</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>Température humide naturelle</translation></message>
    <message><source>Relative Air Density</source><translation>Densité relative de l’air</translation></message>
    <message><source>Relative Humidity</source><translation>Humidité relative</translation></message>
    <message><source>Temperature</source><translation>Température</translation></message>
    <message><source>Thermal Work Limit</source><translation>Limite thermique de travail</translation></message>
    <message><source>Unknown</source><translation>Inconnu</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>Température au thermomètre-globe mouillé</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>Température du thermomètre mouillé</translation></message>
    <message><source>Wind Chill</source><translation>Refroidissement éolien</translation></message>
    <message><source>Wind Speed</source><translation>Vitesse du vent</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="fi">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Ladataan riippuvuutta %1/%2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Salama</translation></message>
    <message><source>White Balance</source><translation>Valkotasapaino</translation></message>
    <message><source>Contrast</source><translation>Kontrasti</translation></message>
    <message><source>Saturation</source><translation>Värikylläisyys</translation></message>
    <message><source>Sharpening</source><translation>Terävyys</translation></message>
    <message><source>Orientation</source><translation>Suunta</translation></message>
    <message><source>Orientation:</source><translation>Suunta:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Automaattinen</translation></message>
    <message><source>Off</source><translation>Pois</translation></message>
    <message><source>Red Eye</source><translation>Punasilmäisyys</translation></message>
    <message><source>Fill</source><translation>Täytesalama</translation></message>
    <message><source>Sunlight</source><translation>Auringonvalo</translation></message>
    <message><source>Cloudy</source><translation>Pilvinen</translation></message>
    <message><source>Tungsten</source><translation>Hehkulamppu</translation></message>
    <message><source>Fluorescent</source><translation>Loistelamppu</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Ota kuva</translation></message>
    <message><source>No camera was found.</source><translation>Kameraa ei löytynyt.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Kuvat</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Käyttäjänimi tai salasana puuttuu</translation></message>
    <message><source>No portal address</source><translation>Portaalin osoite puuttuu</translation></message>
    <message><source>The portal was changed</source><translation>Portaali vaihdettiin</translation></message>
    <message><source>The portal does not answer</source><translation>Portaali ei vastaa</translation></message>
    <message><source>The portal names no token service</source><translation>Portaali ei nimeä tunnuspalvelua</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Portaalin tunnuspalvelu ei ole suojattu</translation></message>
    <message><source>The portal sent no token</source><translation>Portaali ei lähettänyt tunnusta</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Kirjaudutaan: %1</translation></message>
    <message><source>Sign in to %1</source><translation>Kirjaudu: %1</translation></message>
    <message><source>Username</source><translation>Käyttäjänimi</translation></message>
    <message><source>Password</source><translation>Salasana</translation></message>
    <message><source>Remember me</source><translation>Muista minut</translation></message>
    <message><source>Signing In</source><translation>Kirjaudutaan</translation></message>
    <message><source>Sign In</source><translation>Kirjaudu</translation></message>
    <message><source>Cancel</source><translation>Peruuta</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Tämä ei ole portaalin osoite</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor edellyttää, että Portal for Kartix 10.3.1 on määritetty isännöidyn palvelimen ja Kartix Data Storen kanssa</translation></message>
    <message><source>The portal does not answer</source><translation>Portaali ei vastaa</translation></message>
    <message><source>Portals</source><translation>Portaalit</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Valitse aktiivinen Kartix-portaalisi</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>Portal for Kartix -palvelusi URL</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Ohita SSL-virheet</translation></message>
    <message><source>Add Portal</source><translation>Lisää portaali</translation></message>
</context>
</TS>

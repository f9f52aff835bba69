<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="sv">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Hämtar beroende %1 av %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Blixt</translation></message>
    <message><source>White Balance</source><translation>Vitbalans</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Mättnad</translation></message>
    <message><source>Sharpening</source><translation>Skärpa</translation></message>
    <message><source>Orientation</source><translation>Orientering</translation></message>
    <message><source>Orientation:</source><translation>Orientering:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Auto</translation></message>
    <message><source>Off</source><translation>Av</translation></message>
    <message><source>Red Eye</source><translation>Röda ögon</translation></message>
    <message><source>Fill</source><translation>Upplättning</translation></message>
    <message><source>Sunlight</source><translation>Solljus</translation></message>
    <message><source>Cloudy</source><translation>Molnigt</translation></message>
    <message><source>Tungsten</source><translation>Glödlampa</translation></message>
    <message><source>Fluorescent</source><translation>Lysrör</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Ta bild</translation></message>
    <message><source>No camera was found.</source><translation>Ingen kamera hittades.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Bilder</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Användarnamn eller lösenord saknas</translation></message>
    <message><source>No portal address</source><translation>Ingen portaladress</translation></message>
    <message><source>The portal was changed</source><translation>Portalen byttes</translation></message>
    <message><source>The portal does not answer</source><translation>Portalen svarar inte</translation></message>
    <message><source>The portal names no token service</source><translation>Portalen anger ingen tokentjänst</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Portalens tokentjänst är inte säker</translation></message>
    <message><source>The portal sent no token</source><translation>Portalen skickade ingen token</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Loggar in på %1</translation></message>
    <message><source>Sign in to %1</source><translation>Logga in på %1</translation></message>
    <message><source>Username</source><translation>Användarnamn</translation></message>
    <message><source>Password</source><translation>Lösenord</translation></message>
    <message><source>Remember me</source><translation>Kom ihåg mig</translation></message>
    <message><source>Signing In</source><translation>Loggar in</translation></message>
    <message><source>Sign In</source><translation>Logga in</translation></message>
    <message><source>Cancel</source><translation>Avbryt</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Detta är inte adressen till en portal</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor kräver att Portal for Kartix 10.3.1 är konfigurerad med en värdbaserad server och Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>Portalen svarar inte</translation></message>
    <message><source>Portals</source><translation>Portaler</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Välj din aktiva Kartix-portal</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>URL till ditt Portal for Kartix</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Ignorera SSL-fel</translation></message>
    <message><source>Add Portal</source><translation>Lägg till portal</translation></message>
</context>
</TS>

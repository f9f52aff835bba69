<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="da">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Henter afhængighed %1 af %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Blitz</translation></message>
    <message><source>White Balance</source><translation>Hvidbalance</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Mætning</translation></message>
    <message><source>Sharpening</source><translation>Skarphed</translation></message>
    <message><source>Orientation</source><translation>Retning</translation></message>
    <message><source>Orientation:</source><translation>Retning:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Auto</translation></message>
    <message><source>Off</source><translation>Fra</translation></message>
    <message><source>Red Eye</source><translation>Røde øjne</translation></message>
    <message><source>Fill</source><translation>Udfyldning</translation></message>
    <message><source>Sunlight</source><translation>Sollys</translation></message>
    <message><source>Cloudy</source><translation>Overskyet</translation></message>
    <message><source>Tungsten</source><translation>Glødelampe</translation></message>
    <message><source>Fluorescent</source><translation>Lysstofrør</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Tag billede</translation></message>
    <message><source>No camera was found.</source><translation>Der blev ikke fundet noget kamera.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Billeder</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Brugernavn eller adgangskode mangler</translation></message>
    <message><source>No portal address</source><translation>Ingen portaladresse</translation></message>
    <message><source>The portal was changed</source><translation>Portalen blev skiftet</translation></message>
    <message><source>The portal does not answer</source><translation>Portalen svarer ikke</translation></message>
    <message><source>The portal names no token service</source><translation>Portalen angiver ingen tokentjeneste</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Portalens tokentjeneste er ikke sikker</translation></message>
    <message><source>The portal sent no token</source><translation>Portalen sendte intet token</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Logger ind på %1</translation></message>
    <message><source>Sign in to %1</source><translation>Log ind på %1</translation></message>
    <message><source>Username</source><translation>Brugernavn</translation></message>
    <message><source>Password</source><translation>Adgangskode</translation></message>
    <message><source>Remember me</source><translation>Husk mig</translation></message>
    <message><source>Signing In</source><translation>Logger ind</translation></message>
    <message><source>Sign In</source><translation>Log ind</translation></message>
    <message><source>Cancel</source><translation>Annuller</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Dette er ikke adressen på en portal</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor kræver, at Portal for Kartix 10.3.1 er konfigureret med en hostet server og Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>Portalen svarer ikke</translation></message>
    <message><source>Portals</source><translation>Portaler</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Vælg din aktive Kartix-portal</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>URL til dit Portal for Kartix</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Ignorer SSL-fejl</translation></message>
    <message><source>Add Portal</source><translation>Tilføj portal</translation></message>
</context>
</TS>

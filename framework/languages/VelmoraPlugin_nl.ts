<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="nl">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Afhankelijkheid %1 van %2 wordt gedownload<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Flitser</translation></message>
    <message><source>White Balance</source><translation>Witbalans</translation></message>
    <message><source>Contrast</source><translation>Contrast</translation></message>
    <message><source>Saturation</source><translation>Verzadiging</translation></message>
    <message><source>Sharpening</source><translation>Scherpte</translation></message>
    <message><source>Orientation</source><translation>Oriëntatie</translation></message>
    <message><source>Orientation:</source><translation>Oriëntatie:</translation></message>
    <message><source>Camera</source><translation>Camera</translation></message>
    <message><source>Auto</source><translation>Automatisch</translation></message>
    <message><source>Off</source><translation>Uit</translation></message>
    <message><source>Red Eye</source><translation>Rode ogen</translation></message>
    <message><source>Fill</source><translation>Invulflits</translation></message>
    <message><source>Sunlight</source><translation>Zonlicht</translation></message>
    <message><source>Cloudy</source><translation>Bewolkt</translation></message>
    <message><source>Tungsten</source><translation>Gloeilamp</translation></message>
    <message><source>Fluorescent</source><translation>Tl-licht</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Opname</translation></message>
    <message><source>No camera was found.</source><translation>Er is geen camera gevonden.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Afbeeldingen</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Gebruikersnaam of wachtwoord ontbreekt</translation></message>
    <message><source>No portal address</source><translation>Geen portaladres</translation></message>
    <message><source>The portal was changed</source><translation>Het portaal is gewijzigd</translation></message>
    <message><source>The portal does not answer</source><translation>Het portaal antwoordt niet</translation></message>
    <message><source>The portal names no token service</source><translation>Het portaal noemt geen tokenservice</translation></message>
    <message><source>The portal's token service is not secure</source><translation>De tokenservice van het portaal is niet beveiligd</translation></message>
    <message><source>The portal sent no token</source><translation>Het portaal heeft geen token gestuurd</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Bezig met aanmelden bij %1</translation></message>
    <message><source>Sign in to %1</source><translation>Aanmelden bij %1</translation></message>
    <message><source>Username</source><translation>Gebruikersnaam</translation></message>
    <message><source>Password</source><translation>Wachtwoord</translation></message>
    <message><source>Remember me</source><translation>Onthoud mij</translation></message>
    <message><source>Signing In</source><translation>Bezig met aanmelden</translation></message>
    <message><source>Sign In</source><translation>Aanmelden</translation></message>
    <message><source>Cancel</source><translation>Annuleren</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Dit is niet het adres van een portaal</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor vereist dat Portal for Kartix 10.3.1 is geconfigureerd met een gehoste server en Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>Het portaal antwoordt niet</translation></message>
    <message><source>Portals</source><translation>Portalen</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Selecteer uw actieve Kartix-portaal</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>URL van uw Portal for Kartix</translation></message>
    <message><source>Ignore SSL Errors</source><translation>SSL-fouten negeren</translation></message>
    <message><source>Add Portal</source><translation>Portaal toevoegen</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="de">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Abhängigkeit %1 von %2 wird heruntergeladen<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Blitz</translation></message>
    <message><source>White Balance</source><translation>Weißabgleich</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Sättigung</translation></message>
    <message><source>Sharpening</source><translation>Schärfe</translation></message>
    <message><source>Orientation</source><translation>Ausrichtung</translation></message>
    <message><source>Orientation:</source><translation>Ausrichtung:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Automatisch</translation></message>
    <message><source>Off</source><translation>Aus</translation></message>
    <message><source>Red Eye</source><translation>Rote Augen</translation></message>
    <message><source>Fill</source><translation>Aufhellblitz</translation></message>
    <message><source>Sunlight</source><translation>Sonnenlicht</translation></message>
    <message><source>Cloudy</source><translation>Bewölkt</translation></message>
    <message><source>Tungsten</source><translation>Glühlampe</translation></message>
    <message><source>Fluorescent</source><translation>Leuchtstofflampe</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Aufnahme</translation></message>
    <message><source>No camera was found.</source><translation>Es wurde keine Kamera gefunden.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Bilder</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Benutzername oder Passwort fehlt</translation></message>
    <message><source>No portal address</source><translation>Keine Portaladresse</translation></message>
    <message><source>The portal was changed</source><translation>Das Portal wurde gewechselt</translation></message>
    <message><source>The portal does not answer</source><translation>Das Portal antwortet nicht</translation></message>
    <message><source>The portal names no token service</source><translation>Das Portal nennt keinen Token-Dienst</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Der Token-Dienst des Portals ist nicht sicher</translation></message>
    <message><source>The portal sent no token</source><translation>Das Portal hat kein Token gesendet</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Anmeldung bei %1 läuft</translation></message>
    <message><source>Sign in to %1</source><translation>Bei %1 anmelden</translation></message>
    <message><source>Username</source><translation>Benutzername</translation></message>
    <message><source>Password</source><translation>Passwort</translation></message>
    <message><source>Remember me</source><translation>Benutzernamen merken</translation></message>
    <message><source>Signing In</source><translation>Anmeldung läuft</translation></message>
    <message><source>Sign In</source><translation>Anmelden</translation></message>
    <message><source>Cancel</source><translation>Abbrechen</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Das ist nicht die Adresse eines Portals</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor setzt voraus, dass Portal for Kartix 10.3.1 mit einem gehosteten Server und Kartix Data Store eingerichtet ist</translation></message>
    <message><source>The portal does not answer</source><translation>Das Portal antwortet nicht</translation></message>
    <message><source>Portals</source><translation>Portale</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Wählen Sie Ihr aktives Kartix-Portal</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>URL Ihres Portal for Kartix</translation></message>
    <message><source>Ignore SSL Errors</source><translation>SSL-Fehler ignorieren</translation></message>
    <message><source>Add Portal</source><translation>Portal hinzufügen</translation></message>
</context>
</TS>

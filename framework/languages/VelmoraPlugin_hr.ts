<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="hr">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Preuzimanje ovisnosti %1 od %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Bljeskalica</translation></message>
    <message><source>White Balance</source><translation>Ravnoteža bijele</translation></message>
    <message><source>Contrast</source><translation>Kontrast</translation></message>
    <message><source>Saturation</source><translation>Zasićenost</translation></message>
    <message><source>Sharpening</source><translation>Izoštravanje</translation></message>
    <message><source>Orientation</source><translation>Orijentacija</translation></message>
    <message><source>Orientation:</source><translation>Orijentacija:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Automatski</translation></message>
    <message><source>Off</source><translation>Isključeno</translation></message>
    <message><source>Red Eye</source><translation>Crvene oči</translation></message>
    <message><source>Fill</source><translation>Dosvjetljavanje</translation></message>
    <message><source>Sunlight</source><translation>Sunčano</translation></message>
    <message><source>Cloudy</source><translation>Oblačno</translation></message>
    <message><source>Tungsten</source><translation>Žarulja</translation></message>
    <message><source>Fluorescent</source><translation>Fluorescentno</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Snimanje</translation></message>
    <message><source>No camera was found.</source><translation>Nije pronađena nijedna kamera.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Slike</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Nedostaje korisničko ime ili lozinka</translation></message>
    <message><source>No portal address</source><translation>Nema adrese portala</translation></message>
    <message><source>The portal was changed</source><translation>Portal je promijenjen</translation></message>
    <message><source>The portal does not answer</source><translation>Portal ne odgovara</translation></message>
    <message><source>The portal names no token service</source><translation>Portal ne navodi uslugu tokena</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Usluga tokena portala nije sigurna</translation></message>
    <message><source>The portal sent no token</source><translation>Portal nije poslao token</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Prijava na %1 u tijeku</translation></message>
    <message><source>Sign in to %1</source><translation>Prijava na %1</translation></message>
    <message><source>Username</source><translation>Korisničko ime</translation></message>
    <message><source>Password</source><translation>Lozinka</translation></message>
    <message><source>Remember me</source><translation>Zapamti me</translation></message>
    <message><source>Signing In</source><translation>Prijava u tijeku</translation></message>
    <message><source>Sign In</source><translation>Prijava</translation></message>
    <message><source>Cancel</source><translation>Odustani</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Ovo nije adresa portala</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor zahtijeva da Portal for Kartix 10.3.1 bude konfiguriran s hostiranim poslužiteljem i Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>Portal ne odgovara</translation></message>
    <message><source>Portals</source><translation>Portali</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Odaberite svoj aktivni portal Kartix</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>URL vašeg Portal for Kartix</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Zanemari SSL pogreške</translation></message>
    <message><source>Add Portal</source><translation>Dodaj portal</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="lt">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Atsisiunčiama priklausomybė %1 iš %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Blykstė</translation></message>
    <message><source>White Balance</source><translation>Baltos spalvos balansas</translation></message>
    <message><source>Contrast</source><translation>Kontrastas</translation></message>
    <message><source>Saturation</source><translation>Sodrumas</translation></message>
    <message><source>Sharpening</source><translation>Ryškumas</translation></message>
    <message><source>Orientation</source><translation>Orientacija</translation></message>
    <message><source>Orientation:</source><translation>Orientacija:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Automatinis</translation></message>
    <message><source>Off</source><translation>Išjungta</translation></message>
    <message><source>Red Eye</source><translation>Raudonos akys</translation></message>
    <message><source>Fill</source><translation>Užpildanti</translation></message>
    <message><source>Sunlight</source><translation>Saulės šviesa</translation></message>
    <message><source>Cloudy</source><translation>Debesuota</translation></message>
    <message><source>Tungsten</source><translation>Kaitrinė lempa</translation></message>
    <message><source>Fluorescent</source><translation>Fluorescencinė lempa</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Fotografavimas</translation></message>
    <message><source>No camera was found.</source><translation>Kamera nerasta.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Vaizdai</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Trūksta naudotojo vardo arba slaptažodžio</translation></message>
    <message><source>No portal address</source><translation>Nėra portalo adreso</translation></message>
    <message><source>The portal was changed</source><translation>Portalas buvo pakeistas</translation></message>
    <message><source>The portal does not answer</source><translation>Portalas neatsako</translation></message>
    <message><source>The portal names no token service</source><translation>Portalas nenurodo prieigos raktų paslaugos</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Portalo prieigos raktų paslauga nesaugi</translation></message>
    <message><source>The portal sent no token</source><translation>Portalas neatsiuntė prieigos rakto</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Prisijungiama prie %1</translation></message>
    <message><source>Sign in to %1</source><translation>Prisijungti prie %1</translation></message>
    <message><source>Username</source><translation>Naudotojo vardas</translation></message>
    <message><source>Password</source><translation>Slaptažodis</translation></message>
    <message><source>Remember me</source><translation>Prisiminti mane</translation></message>
    <message><source>Signing In</source><translation>Prisijungiama</translation></message>
    <message><source>Sign In</source><translation>Prisijungti</translation></message>
    <message><source>Cancel</source><translation>Atšaukti</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Tai nėra portalo adresas</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor reikalauja, kad Portal for Kartix 10.3.1 būtų sukonfigūruotas su priglobtu serveriu ir Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>Portalas neatsako</translation></message>
    <message><source>Portals</source><translation>Portalai</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Pasirinkite aktyvų Kartix portalą</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>Jūsų Portal for Kartix URL</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Nepaisyti SSL klaidų</translation></message>
    <message><source>Add Portal</source><translation>Pridėti portalą</translation></message>
</context>
</TS>

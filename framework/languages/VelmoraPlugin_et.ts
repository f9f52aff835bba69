<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="et">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Sõltuvuse %1/%2 allalaadimine<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Välk</translation></message>
    <message><source>White Balance</source><translation>Valge tasakaal</translation></message>
    <message><source>Contrast</source><translation>Kontrastsus</translation></message>
    <message><source>Saturation</source><translation>Küllastus</translation></message>
    <message><source>Sharpening</source><translation>Teravus</translation></message>
    <message><source>Orientation</source><translation>Suund</translation></message>
    <message><source>Orientation:</source><translation>Suund:</translation></message>
    <message><source>Camera</source><translation>Kaamera</translation></message>
    <message><source>Auto</source><translation>Automaatne</translation></message>
    <message><source>Off</source><translation>Väljas</translation></message>
    <message><source>Red Eye</source><translation>Punasilmsus</translation></message>
    <message><source>Fill</source><translation>Täitevälk</translation></message>
    <message><source>Sunlight</source><translation>Päikesevalgus</translation></message>
    <message><source>Cloudy</source><translation>Pilves</translation></message>
    <message><source>Tungsten</source><translation>Hõõglamp</translation></message>
    <message><source>Fluorescent</source><translation>Luminofoorlamp</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Pildistamine</translation></message>
    <message><source>No camera was found.</source><translation>Kaamerat ei leitud.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Pildid</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Kasutajanimi või parool puudub</translation></message>
    <message><source>No portal address</source><translation>Portaali aadress puudub</translation></message>
    <message><source>The portal was changed</source><translation>Portaal vahetati</translation></message>
    <message><source>The portal does not answer</source><translation>Portaal ei vasta</translation></message>
    <message><source>The portal names no token service</source><translation>Portaal ei nimeta lubateenust</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Portaali lubateenus ei ole turvaline</translation></message>
    <message><source>The portal sent no token</source><translation>Portaal ei saatnud luba</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Sisselogimine: %1</translation></message>
    <message><source>Sign in to %1</source><translation>Logi sisse: %1</translation></message>
    <message><source>Username</source><translation>Kasutajanimi</translation></message>
    <message><source>Password</source><translation>Parool</translation></message>
    <message><source>Remember me</source><translation>Jäta mind meelde</translation></message>
    <message><source>Signing In</source><translation>Sisselogimine</translation></message>
    <message><source>Sign In</source><translation>Logi sisse</translation></message>
    <message><source>Cancel</source><translation>Tühista</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>See ei ole portaali aadress</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor nõuab, et Portal for Kartix 10.3.1 oleks seadistatud majutatud serveri ja Kartix Data Store'iga</translation></message>
    <message><source>The portal does not answer</source><translation>Portaal ei vasta</translation></message>
    <message><source>Portals</source><translation>Portaalid</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Valige oma aktiivne Kartixi portaal</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>Teie Portal for Kartix URL</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Eira SSL-i vigu</translation></message>
    <message><source>Add Portal</source><translation>Lisa portaal</translation></message>
</context>
</TS>

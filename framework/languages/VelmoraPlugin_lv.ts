<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="lv">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Lejupielādē atkarību %1 no %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Zibspuldze</translation></message>
    <message><source>White Balance</source><translation>Baltā balanss</translation></message>
    <message><source>Contrast</source><translation>Kontrasts</translation></message>
    <message><source>Saturation</source><translation>Piesātinājums</translation></message>
    <message><source>Sharpening</source><translation>Asums</translation></message>
    <message><source>Orientation</source><translation>Orientācija</translation></message>
    <message><source>Orientation:</source><translation>Orientācija:</translation></message>
    <message><source>Camera</source><translation>Kamera</translation></message>
    <message><source>Auto</source><translation>Automātiski</translation></message>
    <message><source>Off</source><translation>Izslēgta</translation></message>
    <message><source>Red Eye</source><translation>Sarkanās acis</translation></message>
    <message><source>Fill</source><translation>Aizpildošā</translation></message>
    <message><source>Sunlight</source><translation>Saules gaisma</translation></message>
    <message><source>Cloudy</source><translation>Mākoņains</translation></message>
    <message><source>Tungsten</source><translation>Kvēlspuldze</translation></message>
    <message><source>Fluorescent</source><translation>Luminiscējošā spuldze</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Uzņemšana</translation></message>
    <message><source>No camera was found.</source><translation>Kamera nav atrasta.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Attēli</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Trūkst lietotājvārda vai paroles</translation></message>
    <message><source>No portal address</source><translation>Nav portāla adreses</translation></message>
    <message><source>The portal was changed</source><translation>Portāls tika nomainīts</translation></message>
    <message><source>The portal does not answer</source><translation>Portāls neatbild</translation></message>
    <message><source>The portal names no token service</source><translation>Portāls nenorāda pilnvaru pakalpojumu</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Portāla pilnvaru pakalpojums nav drošs</translation></message>
    <message><source>The portal sent no token</source><translation>Portāls nenosūtīja pilnvaru</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Notiek pierakstīšanās: %1</translation></message>
    <message><source>Sign in to %1</source><translation>Pierakstīties: %1</translation></message>
    <message><source>Username</source><translation>Lietotājvārds</translation></message>
    <message><source>Password</source><translation>Parole</translation></message>
    <message><source>Remember me</source><translation>Atcerēties mani</translation></message>
    <message><source>Signing In</source><translation>Notiek pierakstīšanās</translation></message>
    <message><source>Sign In</source><translation>Pierakstīties</translation></message>
    <message><source>Cancel</source><translation>Atcelt</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Šī nav portāla adrese</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor nepieciešams, lai Portal for Kartix 10.3.1 būtu konfigurēts ar viesotu serveri un Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>Portāls neatbild</translation></message>
    <message><source>Portals</source><translation>Portāli</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Izvēlieties savu aktīvo Kartix portālu</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>Jūsu Portal for Kartix URL</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Ignorēt SSL kļūdas</translation></message>
    <message><source>Add Portal</source><translation>Pievienot portālu</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ro">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Se descarcă dependența %1 din %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Bliț</translation></message>
    <message><source>White Balance</source><translation>Balans de alb</translation></message>
    <message><source>Contrast</source><translation>Contrast</translation></message>
    <message><source>Saturation</source><translation>Saturație</translation></message>
    <message><source>Sharpening</source><translation>Claritate</translation></message>
    <message><source>Orientation</source><translation>Orientare</translation></message>
    <message><source>Orientation:</source><translation>Orientare:</translation></message>
    <message><source>Camera</source><translation>Cameră</translation></message>
    <message><source>Auto</source><translation>Automat</translation></message>
    <message><source>Off</source><translation>Oprit</translation></message>
    <message><source>Red Eye</source><translation>Ochi roșii</translation></message>
    <message><source>Fill</source><translation>Umplere</translation></message>
    <message><source>Sunlight</source><translation>Însorit</translation></message>
    <message><source>Cloudy</source><translation>Înnorat</translation></message>
    <message><source>Tungsten</source><translation>Incandescent</translation></message>
    <message><source>Fluorescent</source><translation>Fluorescent</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Captură</translation></message>
    <message><source>No camera was found.</source><translation>Nu a fost găsită nicio cameră.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Imagini</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Lipsește numele de utilizator sau parola</translation></message>
    <message><source>No portal address</source><translation>Nicio adresă de portal</translation></message>
    <message><source>The portal was changed</source><translation>Portalul a fost schimbat</translation></message>
    <message><source>The portal does not answer</source><translation>Portalul nu răspunde</translation></message>
    <message><source>The portal names no token service</source><translation>Portalul nu indică niciun serviciu de tokenuri</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Serviciul de tokenuri al portalului nu este securizat</translation></message>
    <message><source>The portal sent no token</source><translation>Portalul nu a trimis niciun token</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Se conectează la %1</translation></message>
    <message><source>Sign in to %1</source><translation>Conectare la %1</translation></message>
    <message><source>Username</source><translation>Nume de utilizator</translation></message>
    <message><source>Password</source><translation>Parolă</translation></message>
    <message><source>Remember me</source><translation>Ține-mă minte</translation></message>
    <message><source>Signing In</source><translation>Se conectează</translation></message>
    <message><source>Sign In</source><translation>Conectare</translation></message>
    <message><source>Cancel</source><translation>Anulare</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Aceasta nu este adresa unui portal</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor necesită ca Portal for Kartix 10.3.1 să fie configurat cu un server găzduit și Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>Portalul nu răspunde</translation></message>
    <message><source>Portals</source><translation>Portaluri</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Selectați portalul Kartix activ</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>URL-ul pentru Portal for Kartix</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Ignoră erorile SSL</translation></message>
    <message><source>Add Portal</source><translation>Adaugă portal</translation></message>
</context>
</TS>

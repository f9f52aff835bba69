<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="el">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>Λήψη εξάρτησης %1 από %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>Φλας</translation></message>
    <message><source>White Balance</source><translation>Ισορροπία λευκού</translation></message>
    <message><source>Contrast</source><translation>Αντίθεση</translation></message>
    <message><source>Saturation</source><translation>Κορεσμός</translation></message>
    <message><source>Sharpening</source><translation>Ευκρίνεια</translation></message>
    <message><source>Orientation</source><translation>Προσανατολισμός</translation></message>
    <message><source>Orientation:</source><translation>Προσανατολισμός:</translation></message>
    <message><source>Camera</source><translation>Κάμερα</translation></message>
    <message><source>Auto</source><translation>Αυτόματο</translation></message>
    <message><source>Off</source><translation>Ανενεργό</translation></message>
    <message><source>Red Eye</source><translation>Κόκκινα μάτια</translation></message>
    <message><source>Fill</source><translation>Συμπληρωματικό</translation></message>
    <message><source>Sunlight</source><translation>Ηλιοφάνεια</translation></message>
    <message><source>Cloudy</source><translation>Συννεφιά</translation></message>
    <message><source>Tungsten</source><translation>Πυρακτώσεως</translation></message>
    <message><source>Fluorescent</source><translation>Φθορισμού</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>Λήψη</translation></message>
    <message><source>No camera was found.</source><translation>Δεν βρέθηκε κάμερα.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>Εικόνες</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>Λείπει το όνομα χρήστη ή ο κωδικός πρόσβασης</translation></message>
    <message><source>No portal address</source><translation>Δεν υπάρχει διεύθυνση πύλης</translation></message>
    <message><source>The portal was changed</source><translation>Η πύλη άλλαξε</translation></message>
    <message><source>The portal does not answer</source><translation>Η πύλη δεν απαντά</translation></message>
    <message><source>The portal names no token service</source><translation>Η πύλη δεν δηλώνει υπηρεσία διακριτικών</translation></message>
    <message><source>The portal's token service is not secure</source><translation>Η υπηρεσία διακριτικών της πύλης δεν είναι ασφαλής</translation></message>
    <message><source>The portal sent no token</source><translation>Η πύλη δεν έστειλε διακριτικό</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>Σύνδεση στο %1 σε εξέλιξη</translation></message>
    <message><source>Sign in to %1</source><translation>Σύνδεση στο %1</translation></message>
    <message><source>Username</source><translation>Όνομα χρήστη</translation></message>
    <message><source>Password</source><translation>Κωδικός πρόσβασης</translation></message>
    <message><source>Remember me</source><translation>Να με θυμάσαι</translation></message>
    <message><source>Signing In</source><translation>Σύνδεση σε εξέλιξη</translation></message>
    <message><source>Sign In</source><translation>Σύνδεση</translation></message>
    <message><source>Cancel</source><translation>Άκυρο</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>Αυτή δεν είναι διεύθυνση πύλης</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Το Quenfor απαιτεί το Portal for Kartix 10.3.1 να έχει ρυθμιστεί με φιλοξενούμενο διακομιστή και Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>Η πύλη δεν απαντά</translation></message>
    <message><source>Portals</source><translation>Πύλες</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>Επιλέξτε την ενεργή πύλη Kartix</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>URL του Portal for Kartix</translation></message>
    <message><source>Ignore SSL Errors</source><translation>Παράβλεψη σφαλμάτων SSL</translation></message>
    <message><source>Add Portal</source><translation>Προσθήκη πύλης</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="he">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>מוריד תלות %1 מתוך %2<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>מבזק</translation></message>
    <message><source>White Balance</source><translation>איזון לבן</translation></message>
    <message><source>Contrast</source><translation>ניגודיות</translation></message>
    <message><source>Saturation</source><translation>רוויה</translation></message>
    <message><source>Sharpening</source><translation>חידוד</translation></message>
    <message><source>Orientation</source><translation>כיוון</translation></message>
    <message><source>Orientation:</source><translation>כיוון:</translation></message>
    <message><source>Camera</source><translation>מצלמה</translation></message>
    <message><source>Auto</source><translation>אוטומטי</translation></message>
    <message><source>Off</source><translation>כבוי</translation></message>
    <message><source>Red Eye</source><translation>עיניים אדומות</translation></message>
    <message><source>Fill</source><translation>מילוי</translation></message>
    <message><source>Sunlight</source><translation>אור שמש</translation></message>
    <message><source>Cloudy</source><translation>מעונן</translation></message>
    <message><source>Tungsten</source><translation>נורת להט</translation></message>
    <message><source>Fluorescent</source><translation>פלואורסצנט</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>צילום</translation></message>
    <message><source>No camera was found.</source><translation>לא נמצאה מצלמה.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>תמונות</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>שם המשתמש או הסיסמה חסרים</translation></message>
    <message><source>No portal address</source><translation>אין כתובת פורטל</translation></message>
    <message><source>The portal was changed</source><translation>הפורטל הוחלף</translation></message>
    <message><source>The portal does not answer</source><translation>הפורטל אינו משיב</translation></message>
    <message><source>The portal names no token service</source><translation>הפורטל אינו מציין שירות אסימונים</translation></message>
    <message><source>The portal's token service is not secure</source><translation>שירות האסימונים של הפורטל אינו מאובטח</translation></message>
    <message><source>The portal sent no token</source><translation>הפורטל לא שלח אסימון</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>מתחבר אל %1</translation></message>
    <message><source>Sign in to %1</source><translation>התחברות אל %1</translation></message>
    <message><source>Username</source><translation>שם משתמש</translation></message>
    <message><source>Password</source><translation>סיסמה</translation></message>
    <message><source>Remember me</source><translation>זכור אותי</translation></message>
    <message><source>Signing In</source><translation>מתחבר</translation></message>
    <message><source>Sign In</source><translation>התחבר</translation></message>
    <message><source>Cancel</source><translation>ביטול</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>זו אינה כתובת של פורטל</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor דורש ש-Portal for Kartix 10.3.1 יוגדר עם שרת מתארח ו-Kartix Data Store</translation></message>
    <message><source>The portal does not answer</source><translation>הפורטל אינו משיב</translation></message>
    <message><source>Portals</source><translation>פורטלים</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>בחר את פורטל Kartix הפעיל שלך</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>כתובת ה-URL של Portal for Kartix שלך</translation></message>
    <message><source>Ignore SSL Errors</source><translation>התעלם משגיאות SSL</translation></message>
    <message><source>Add Portal</source><translation>הוסף פורטל</translation></message>
</context>
</TS>

<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="he">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>לחץ מוחלט</translation></message>
    <message><source>Air Density</source><translation>צפיפות האוויר</translation></message>
    <message><source>Air Flow</source><translation>ספיקת אוויר</translation></message>
    <message><source>Air Velocity</source><translation>מהירות אוויר</translation></message>
    <message><source>Altitude</source><translation>גובה</translation></message>
    <message><source>Barometric Pressure</source><translation>לחץ ברומטרי</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>כיוון מצפן מגנטי</translation></message>
    <message><source>Compass True Direction</source><translation>כיוון מצפן אמיתי</translation></message>
    <message><source>Concrete Temperature</source><translation>טמפרטורת בטון</translation></message>
    <message><source>Crosswind</source><translation>רוח צד</translation></message>
    <message><source>Date</source><translation>תאריך</translation></message>
    <message><source>Density Altitude</source><translation>גובה צפיפות</translation></message>
    <message><source>Dew Point</source><translation>נקודת הטל</translation></message>
    <message><source>Evaporation Rate</source><translation>קצב התאדות</translation></message>
    <message><source>Globe Temperature</source><translation>טמפרטורת גלובוס</translation></message>
    <message><source>Headwind</source><translation>רוח נגדית</translation></message>
    <message><source>Heat Index</source><translation>מדד חום</translation></message>
    <message><source>Humidity Ratio</source><translation>יחס לחות</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>טמפרטורת קרינה ממוצעת</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>טמפרטורה לחה טבעית</translation></message>
    <message><source>Relative Air Density</source><translation>צפיפות אוויר יחסית</translation></message>
    <message><source>Relative Humidity</source><translation>לחות יחסית</translation></message>
    <message><source>Temperature</source><translation>טמפרטורה</translation></message>
    <message><source>Thermal Work Limit</source><translation>גבול עבודה תרמי</translation></message>
    <message><source>Unknown</source><translation>לא ידוע</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>טמפרטורת גלובוס לחה</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>טמפרטורה לחה</translation></message>
    <message><source>Wind Chill</source><translation>צינת רוח</translation></message>
    <message><source>Wind Speed</source><translation>מהירות הרוח</translation></message>
</context>
</TS>

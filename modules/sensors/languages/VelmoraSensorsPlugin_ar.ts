<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ar">
<context>
    <name>KestrelK4xxx</name>
    <message><source>Absolute Pressure</source><translation>الضغط المطلق</translation></message>
    <message><source>Air Density</source><translation>كثافة الهواء</translation></message>
    <message><source>Air Flow</source><translation>تدفق الهواء</translation></message>
    <message><source>Air Velocity</source><translation>سرعة الهواء</translation></message>
    <message><source>Altitude</source><translation>الارتفاع</translation></message>
    <message><source>Barometric Pressure</source><translation>الضغط الجوي</translation></message>
    <message><source>Compass Magnetic Direction</source><translation>اتجاه البوصلة المغناطيسي</translation></message>
    <message><source>Compass True Direction</source><translation>اتجاه البوصلة الحقيقي</translation></message>
    <message><source>Concrete Temperature</source><translation>درجة حرارة الخرسانة</translation></message>
    <message><source>Crosswind</source><translation>رياح جانبية</translation></message>
    <message><source>Date</source><translation>التاريخ</translation></message>
    <message><source>Density Altitude</source><translation>ارتفاع الكثافة</translation></message>
    <message><source>Dew Point</source><translation>نقطة الندى</translation></message>
    <message><source>Evaporation Rate</source><translation>معدل التبخر</translation></message>
    <message><source>Globe Temperature</source><translation>درجة حرارة الكرة السوداء</translation></message>
    <message><source>Headwind</source><translation>رياح أمامية</translation></message>
    <message><source>Heat Index</source><translation>مؤشر الحرارة</translation></message>
    <message><source>Humidity Ratio</source><translation>نسبة الرطوبة</translation></message>
    <message><source>Mean Radiant Temperature</source><translation>متوسط درجة الحرارة الإشعاعية</translation></message>
    <message><source>Natural Wet Bulb Temperature</source><translation>درجة الحرارة الرطبة الطبيعية</translation></message>
    <message><source>Relative Air Density</source><translation>كثافة الهواء النسبية</translation></message>
    <message><source>Relative Humidity</source><translation>الرطوبة النسبية</translation></message>
    <message><source>Temperature</source><translation>درجة الحرارة</translation></message>
    <message><source>Thermal Work Limit</source><translation>حد العمل الحراري</translation></message>
    <message><source>Unknown</source><translation>غير معروف</translation></message>
    <message><source>Wet Bulb Globe Temperature</source><translation>درجة حرارة الكرة الرطبة</translation></message>
    <message><source>Wet Bulb Temperature</source><translation>درجة الحرارة الرطبة</translation></message>
    <message><source>Wind Chill</source><translation>برودة الرياح</translation></message>
    <message><source>Wind Speed</source><translation>سرعة الرياح</translation></message>
</context>
</TS>

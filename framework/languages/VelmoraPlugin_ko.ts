<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ko">
<context>
    <name>AppPackage</name>
    <message><source>Downloading dependency %1 of %2<byte value="xd"/>
%3</source><translation>종속 항목 다운로드 중 (%1/%2)<byte value="xd"/>
%3</translation></message>
</context>
<context>
    <name>CameraProperties</name>
    <message><source>Flash</source><translation>플래시</translation></message>
    <message><source>White Balance</source><translation>화이트 밸런스</translation></message>
    <message><source>Contrast</source><translation>대비</translation></message>
    <message><source>Saturation</source><translation>채도</translation></message>
    <message><source>Sharpening</source><translation>선명도</translation></message>
    <message><source>Orientation</source><translation>방향</translation></message>
    <message><source>Orientation:</source><translation>방향:</translation></message>
    <message><source>Camera</source><translation>카메라</translation></message>
    <message><source>Auto</source><translation>자동</translation></message>
    <message><source>Off</source><translation>끔</translation></message>
    <message><source>Red Eye</source><translation>적목 감소</translation></message>
    <message><source>Fill</source><translation>강제 발광</translation></message>
    <message><source>Sunlight</source><translation>태양광</translation></message>
    <message><source>Cloudy</source><translation>흐림</translation></message>
    <message><source>Tungsten</source><translation>백열등</translation></message>
    <message><source>Fluorescent</source><translation>형광등</translation></message>
</context>
<context>
    <name>ImageCaptureDialog</name>
    <message><source>Capture</source><translation>촬영</translation></message>
    <message><source>No camera was found.</source><translation>카메라를 찾을 수 없습니다.</translation></message>
</context>
<context>
    <name>ImageChooserDialog</name>
    <message><source>Images</source><translation>이미지</translation></message>
</context>
<context>
    <name>Portal</name>
    <message><source>Username or password missing</source><translation>사용자 이름 또는 비밀번호가 없습니다</translation></message>
    <message><source>No portal address</source><translation>포털 주소가 없습니다</translation></message>
    <message><source>The portal was changed</source><translation>포털이 변경되었습니다</translation></message>
    <message><source>The portal does not answer</source><translation>포털이 응답하지 않습니다</translation></message>
    <message><source>The portal names no token service</source><translation>포털에 토큰 서비스가 지정되어 있지 않습니다</translation></message>
    <message><source>The portal's token service is not secure</source><translation>포털의 토큰 서비스가 안전하지 않습니다</translation></message>
    <message><source>The portal sent no token</source><translation>포털이 토큰을 보내지 않았습니다</translation></message>
</context>
<context>
    <name>PortalDialog</name>
    <message><source>Signing in to %1</source><translation>%1에 로그인 중</translation></message>
    <message><source>Sign in to %1</source><translation>%1에 로그인</translation></message>
    <message><source>Username</source><translation>사용자 이름</translation></message>
    <message><source>Password</source><translation>비밀번호</translation></message>
    <message><source>Remember me</source><translation>사용자 이름 저장</translation></message>
    <message><source>Signing In</source><translation>로그인 중</translation></message>
    <message><source>Sign In</source><translation>로그인</translation></message>
    <message><source>Cancel</source><translation>취소</translation></message>
</context>
<context>
    <name>PortalsPage</name>
    <message><source>This is not the address of a portal</source><translation>포털 주소가 아닙니다</translation></message>
    <message><source>Quenfor requires that Portal for Kartix 10.3.1 is configured with a Hosted Server and Kartix Data Store</source><translation>Quenfor를 사용하려면 Portal for Kartix 10.3.1에 호스팅 서버와 Kartix Data Store가 구성되어 있어야 합니다</translation></message>
    <message><source>The portal does not answer</source><translation>포털이 응답하지 않습니다</translation></message>
    <message><source>Portals</source><translation>포털</translation></message>
    <message><source>Select your active Kartix Portal</source><translation>사용 중인 Kartix 포털을 선택하세요</translation></message>
    <message><source>URL of your Portal for Kartix</source><translation>Portal for Kartix의 URL</translation></message>
    <message><source>Ignore SSL Errors</source><translation>SSL 오류 무시</translation></message>
    <message><source>Add Portal</source><translation>포털 추가</translation></message>
</context>
</TS>

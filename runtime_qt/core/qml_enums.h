#pragma once

#include "runtime_qt/core/portal_item_types.h"

#include <QObject>

// Every enumeration of the module; QML reads them as `Enums.MapStatusReady`.
//
// Their numbers never change, so apps can store them.
class QmlEnums {
    Q_GADGET

public:
    // Lets all of them be arguments and results of invokables, and travel in queued signals.
    static void registerMetaTypes();

    // The runtime's classes take these over by `using`. Where they call the values otherwise, such
    // as `GridType::Utm`, a new one is needed there too: enumCast compiles only then. Apps use
    // the misspelt names as well, so they stay.

    // clang-format off
    enum ActionType : int { ActionTypeCreation, ActionTypeEdit };
    Q_ENUM(ActionType)
    enum AngularUnitCode : int {
        AngularUnitCodeRadian = 9101, AngularUnitCodeDegree = 9102, AngularUnitCodeMinute = 9103,
        AngularUnitCodeSecond = 9104, AngularUnitCodeGrad = 9105, AngularUnitCodeGon = 9106,
        AngularUnitCodeMicroradian = 9109, AngularUnitCodeMinuteCentesimal = 9112,
        AngularUnitCodeSecondCentesimal = 9113, AngularUnitCodeMil6400 = 9114
    };
    Q_ENUM(AngularUnitCode)
    enum AnimationMode : int { AnimationModeNoAnimation, AnimationModeAnimate };
    Q_ENUM(AnimationMode)
    enum AreaUnitCode : int {
        AreaUnitCodeHectare = 109401, AreaUnitCodeAcre = 109402, AreaUnitCodeAcreUS = 109403,
        AreaUnitCodeSquareMeter = 109404, AreaUnitCodeSquareFoot = 109405,
        AreaUnitCodeSquareFootUS = 109406, AreaUnitCodeSquareFootClarke = 109407,
        AreaUnitCodeSquareFathom = 109408, AreaUnitCodeSquareNauticalMile = 109409,
        AreaUnitCodeSquareMeterGerman = 109410, AreaUnitCodeSquareChain_US = 109411,
        AreaUnitCodeSquareLinkUS = 109412, AreaUnitCodeSquareMileUS = 109413,
        AreaUnitCodeSquareKilometer = 109414, AreaUnitCodeSquareYardClarke = 109415,
        AreaUnitCodeSquareChainClarke = 109416, AreaUnitCodeSquareLinkClarke = 109417,
        AreaUnitCodeSquareYardSears = 109418, AreaUnitCodeSquareFootSears = 109419,
        AreaUnitCodeSquareChainSears = 109420, AreaUnitCodeSquareLinkSears = 109421,
        AreaUnitCodeSquareYardBenoitA = 109422, AreaUnitCodeSquareFootBenoitA = 109423,
        AreaUnitCodeSquareChainBenoitA = 109424, AreaUnitCodeSquareLinkBenoitA = 109425,
        AreaUnitCodeSquareYardBenoitB = 109426, AreaUnitCodeSquareFootBenoitB = 109427,
        AreaUnitCodeSquareChainBenoitB = 109428, AreaUnitCodeSquareLinkBenoitB = 109429,
        AreaUnitCodeSquareFoot1865 = 109430, AreaUnitCodeSquareFootIndian = 109431,
        AreaUnitCodeSquareFootIndian1937 = 109432, AreaUnitCodeSquareFootIndian1962 = 109433,
        AreaUnitCodeSquareFootIndian1975 = 109434, AreaUnitCodeSquareYardIndian = 109435,
        AreaUnitCodeSquareYardIndian1937 = 109436, AreaUnitCodeSquareYardIndian1962 = 109437,
        AreaUnitCodeSquareYardIndian1975 = 109438, AreaUnitCodeSquareMileStatute = 109439,
        AreaUnitCodeSquareFootGoldCoast = 109440, AreaUnitCodeSquareFootBritish1936 = 109441,
        AreaUnitCodeSquareYard = 109442, AreaUnitCodeSquareYardUS = 109443,
        AreaUnitCodeSquareChain = 109444, AreaUnitCodeSquareLink = 109445,
        AreaUnitCodeSquareYardSears1922Trunc = 109446,
        AreaUnitCodeSquareFootSears1922Trunc = 109447,
        AreaUnitCodeSquareChainSears1922Trunc = 109448,
        AreaUnitCodeSquareLinkSears1922Trunc = 109449, AreaUnitCodeSquareDecimeter = 109450,
        AreaUnitCodeSquareCentimeter = 109451, AreaUnitCodeSquareMillimeter = 109452,
        AreaUnitCodeSquareInch = 109453, AreaUnitCodeSquareInchUS = 109454,
        AreaUnitCodeSquareRod = 109455, AreaUnitCodeSquareRodUS = 109456,
        AreaUnitCodeSquareNauticalMileUS = 109457, AreaUnitCodeSquareNauticalMileUK = 109458,
        AreaUnitCodeSquareSmoot = 109459, AreaUnitCodeSquareKm50 = 109460,
        AreaUnitCodeSquareKm150 = 109461
    };
    Q_ENUM(AreaUnitCode)
    enum AttributeUnits : int {
        AttributeUnitsUnknown, AttributeUnitsFeet, AttributeUnitsMiles, AttributeUnitsMeters,
        AttributeUnitsKilometers, AttributeUnitsNauticalMiles, AttributeUnitsDecimalDegrees,
        AttributeUnitsMinutes, AttributeUnitsHours
    };
    Q_ENUM(AttributeUnits)
    enum AuthenticationType : int {
        AuthenticationTypeNoType, AuthenticationTypeToken, AuthenticationTypeHTTP
    };
    Q_ENUM(AuthenticationType)
    enum AutoPanMode : int {
        AutoPanModeOff, AutoPanModeDefault, AutoPanModeNavigation, AutoPanModeCompass
    };
    Q_ENUM(AutoPanMode)
    enum Category : int { CategoryUnknown, CategoryProperty, CategoryParameter };
    Q_ENUM(Category)
    enum DataSourceType : int {
        DataSourceTypeNoType, DataSourceTypeJoinTable, DataSourceTypeQueryTable,
        DataSourceTypeRaster, DataSourceTypeTable
    };
    Q_ENUM(DataSourceType)
    enum DateDisplayPattern : int {
        DateDisplayPatternFull, DateDisplayPatternHour, DateDisplayPatternHours,
        DateDisplayPatternMinute, DateDisplayPatternMinutes, DateDisplayPatternSeconds,
        DateDisplayPatternWeekday
    };
    Q_ENUM(DateDisplayPattern)
    enum DirectionsLengthUnit : int {
        DirectionsLengthUnitFeet, DirectionsLengthUnitKilometers, DirectionsLengthUnitMeters,
        DirectionsLengthUnitMiles, DirectionsLengthUnitNauticalMiles, DirectionsLengthUnitYards,
        DirectionsLengthUnitServerDefault
    };
    Q_ENUM(DirectionsLengthUnit)
    enum DirectionsOutputType : int {
        DirectionsOutputTypeComplete, DirectionsOutputTypeCompleteNoEvents,
        DirectionsOutputTypeInstructionsOnly, DirectionsOutputTypeStandard,
        DirectionsOutputTypeSummaryOnly
    };
    Q_ENUM(DirectionsOutputType)
    enum DirectionsStringType : int {
        DirectionsStringTypeGeneral, DirectionsStringTypeDepart, DirectionsStringTypeArrive,
        DirectionsStringTypeLength, DirectionsStringTypeTime, DirectionsStringTypeSummary,
        DirectionsStringTypeTimeWindow, DirectionsStringTypeViolationTime,
        DirectionsStringTypeWaitTime, DirectionsStringTypeServiceTime,
        DirectionsStringTypeEstimatedArrivalTime, DirectionsStringTypeCumulativeLength,
        DirectionsStringTypeStreetName, DirectionsStringTypeAltName, DirectionsStringTypeBranch,
        DirectionsStringTypeToward, DirectionsStringTypeCrossStreet, DirectionsStringTypeExit
    };
    Q_ENUM(DirectionsStringType)
    enum DomainType : int {
        DomainTypeNoType, DomainTypeRange, DomainTypeInherited, DomainTypeCodedValue
    };
    Q_ENUM(DomainType)
    enum DrawingTool : int {
        DrawingToolAutoCompletePolygon, DrawingToolCircle, DrawingToolDownArrow, DrawingToolEllipse,
        DrawingToolFreehand, DrawingToolLeftArrow, DrawingToolLine, DrawingToolNoTool,
        DrawingToolPoint, DrawingToolPolygon, DrawingToolRectangle, DrawingToolRightArrow,
        DrawingToolText, DrawingToolTriangle, DrawingToolUpArrow
    };
    Q_ENUM(DrawingTool)
    enum EditOperation : int {
        EditOperationNoType, EditOperationAdd, EditOperationUpdate, EditOperationDelete
    };
    Q_ENUM(EditOperation)
    enum VorlUnit : int {
        VorlUnitUnknown, VorlUnitInches, VorlUnitPoints, VorlUnitFeet, VorlUnitYards, VorlUnitMiles,
        VorlUnitNauticalMiles, VorlUnitMillimeters, VorlUnitCentimeters, VorlUnitMeters,
        VorlUnitKilometers, VorlUnitDecimalDegrees, VorlUnitDecimeters
    };
    Q_ENUM(VorlUnit)
    enum ExecutionType : int { ExecutionTypeAsynchronous, ExecutionTypeSynchronous };
    Q_ENUM(ExecutionType)
    enum FeatureIteratorType : int {
        FeatureIteratorTypeNoType, FeatureIteratorTypeFeatureQuery,
        FeatureIteratorTypeGeodatabaseFeatureTable, FeatureIteratorTypeAggregateFeature
    };
    Q_ENUM(FeatureIteratorType)
    enum FeatureResultType : int {
        FeatureResultTypeNoType, FeatureResultTypeFeatureQuery,
        FeatureResultTypeGeodatabaseFeatureTableQuery, FeatureResultTypeAggregateFeatureQuery
    };
    Q_ENUM(FeatureResultType)
    enum FeatureTableStatus : int {
        FeatureTableStatusUninitialized, FeatureTableStatusInitialized, FeatureTableStatusErrored
    };
    Q_ENUM(FeatureTableStatus)
    enum FeatureTableType : int {
        FeatureTableTypeNoType, FeatureTableTypeGeodatabaseFeatureTable,
        FeatureTableTypeGeodatabaseFeatureServiceTable
    };
    Q_ENUM(FeatureTableType)
    enum FieldType : int {
        FieldTypeNoType, FieldTypeInteger, FieldTypeSmallInteger, FieldTypeDouble, FieldTypeSingle,
        FieldTypeDate, FieldTypeString, FieldTypeGeometry, FieldTypeObjectId, FieldTypeBlob,
        FieldTypeGlobalId, FieldTypeGuid, FieldTypeRaster, FieldTypeXML
    };
    Q_ENUM(FieldType)
    enum GarsConversionMode : int { GarsConversionModeCenter, GarsConversionModeLowerLeft };
    Q_ENUM(GarsConversionMode)
    enum GeodatabaseResponseType : int {
        GeodatabaseResponseTypeData, GeodatabaseResponseTypeInfo, GeodatabaseResponseTypeEdits,
        GeodatabaseResponseTypeNoEdits
    };
    Q_ENUM(GeodatabaseResponseType)
    enum GeodatabaseStatus : int {
        GeodatabaseStatusPending, GeodatabaseStatusInProgress, GeodatabaseStatusUploadingDelta,
        GeodatabaseStatusCompleted, GeodatabaseStatusCancelled, GeodatabaseStatusFailed,
        GeodatabaseStatusFailedImportChanges, GeodatabaseStatusExportChanges,
        GeodatabaseStatusExportingData, GeodatabaseStatusExportingSnapshot,
        GeodatabaseStatusExportAttachments, GeodatabaseStatusImportAttachments,
        GeodatabaseStatusProvisioningReplica, GeodatabaseStatusUnregisteringReplica,
        GeodatabaseStatusCompletedWithErrors
    };
    Q_ENUM(GeodatabaseStatus)
    enum GeometryEngineJoinType : int {
        GeometryEngineJoinTypeRound, GeometryEngineJoinTypeBevel, GeometryEngineJoinTypeMiter,
        GeometryEngineJoinTypeSquare
    };
    Q_ENUM(GeometryEngineJoinType)
    enum GeometryType : int {
        GeometryTypeGeometry, GeometryTypePoint, GeometryTypeLine, GeometryTypeEnvelope,
        GeometryTypeMultiPoint, GeometryTypePolyline, GeometryTypePolygon
    };
    Q_ENUM(GeometryType)
    enum GridType : int { GridTypeNoType, GridTypeUtm, GridTypeMgrs, GridTypeUsng, GridTypeLatLon };
    Q_ENUM(GridType)
    enum HorizontalAlignment : int {
        HorizontalAlignmentLeft, HorizontalAlignmentCenter, HorizontalAlignmentRight,
        HorizontalAlignmentJustify
    };
    Q_ENUM(HorizontalAlignment)
    enum ImageFormat : int {
        ImageFormatBmp, ImageFormatGif, ImageFormatJpg, ImageFormatJpgPng, ImageFormatPng,
        ImageFormatPng24, ImageFormatPng8, ImageFormatTiff
    };
    Q_ENUM(ImageFormat)
    enum JobStatus : int {
        JobStatusCancelled, JobStatusCancelling, JobStatusDeleted, JobStatusDeleting,
        JobStatusExecuting, JobStatusFailed, JobStatusNewJob, JobStatusSubmitted,
        JobStatusSucceeded, JobStatusTimedOut, JobStatusWaiting
    };
    Q_ENUM(JobStatus)
    enum JoinTableDataSourceJoinType : int {
        JoinTableDataSourceJoinTypeLeftInner, JoinTableDataSourceJoinTypeLeftOuter
    };
    Q_ENUM(JoinTableDataSourceJoinType)
    enum LayerMode : int { LayerModeAllLayers, LayerModeVisibleLayers, LayerModeTopMostLayer };
    Q_ENUM(LayerMode)
    enum LabelPlacement : int {
        LabelPlacementPointAboveCenter, LabelPlacementPointAboveLeft, LabelPlacementPointAboveRight,
        LabelPlacementPointBelowCenter, LabelPlacementPointBelowLeft, LabelPlacementPointBelowRight,
        LabelPlacementPointCenterCenter, LabelPlacementPointCenterLeft,
        LabelPlacementPointCenterRight, LabelPlacementLineAboveAfter, LabelPlacementLineAboveAlong,
        LabelPlacementLineAboveBefore, LabelPlacementLineAboveStart, LabelPlacementLineAboveEnd,
        LabelPlacementLineBelowAfter, LabelPlacementLineBelowAlong, LabelPlacementLineBelowBefore,
        LabelPlacementLineBelowStart, LabelPlacementLineBelowEnd, LabelPlacementLineCenterAfter,
        LabelPlacementLineCenterAlong, LabelPlacementLineCenterBefore,
        LabelPlacementLineCenterStart, LabelPlacementLineCenterEnd,
        LabelPlacementPolygonAboveCenter, LabelPlacementUnknown
    };
    Q_ENUM(LabelPlacement)
    enum LayerSourceType : int {
        LayerSourceTypeNoType, LayerSourceTypeDataLayer, LayerSourceTypeMapLayer
    };
    Q_ENUM(LayerSourceType)
    enum LayerStatus : int {
        LayerStatusUninitialized = 3, LayerStatusInitializing = 1, LayerStatusInitialized,
        LayerStatusErrored = 0
    };
    Q_ENUM(LayerStatus)
    enum LayerType : int {
        LayerTypeNoType, LayerTypeKartixLocalTiled, LayerTypeKartixTiledMapService,
        LayerTypeKartixDynamicMapService, LayerTypeKartixFeatureService, LayerTypeFeature,
        LayerTypeKartixImageService, LayerTypeGraphics, LayerTypeGroup,
        LayerTypeWmsDynamicMapService = 10, LayerTypePosition = 13, LayerTypeOpenStreetMap
    };
    Q_ENUM(LayerType)
    enum LinearUnitCode : int {
        LinearUnitCodeMeter = 9001, LinearUnitCodeFoot = 9002, LinearUnitCodeFootUS = 9003,
        LinearUnitCodeFootClarke = 9005, LinearUnitCodeFathom = 9014,
        LinearUnitCodeNauticalMile = 9030, LinearUnitCodeMeterGerman = 9031,
        LinearUnitCodeChainUS = 9033, LinearUnitCodeLinkUS = 9034, LinearUnitCodeMileUS = 9035,
        LinearUnitCodeKilometer = 9036, LinearUnitCodeYardClarke = 9037,
        LinearUnitCodeChainClarke = 9038, LinearUnitCodeLinkClarke = 9039,
        LinearUnitCodeYardSears = 9040, LinearUnitCodeFootSears = 9041,
        LinearUnitCodeChainSears = 9042, LinearUnitCodeLinkSears = 9043,
        LinearUnitCodeYardBenoitA = 9050, LinearUnitCodeFootBenoitA = 9051,
        LinearUnitCodeChainBenoitA = 9052, LinearUnitCodeLinkBenoitA = 9053,
        LinearUnitCodeYardBenoitB = 9060, LinearUnitCodeFootBenoitB = 9061,
        LinearUnitCodeChainBenoitB = 9062, LinearUnitCodeLinkBenoitB = 9063,
        LinearUnitCodeFoot1865 = 9070, LinearUnitCodeFootIndian = 9080,
        LinearUnitCodeFootIndian1937 = 9081, LinearUnitCodeFootIndian1962 = 9082,
        LinearUnitCodeFootIndian1975 = 9083, LinearUnitCodeYardIndian = 9084,
        LinearUnitCodeYardIndian1937 = 9085, LinearUnitCodeYardIndian1962 = 9086,
        LinearUnitCodeYardIndian1975 = 9087, LinearUnitCodeMileStatute = 9093,
        LinearUnitCodeFootGoldCoast = 9094, LinearUnitCodeFootBritish1936 = 9095,
        LinearUnitCodeYard = 9096, LinearUnitCodeYardUS = 109002, LinearUnitCodeChain = 9097,
        LinearUnitCodeLink = 9098, LinearUnitCodeYardSears1922Trunc = 9099,
        LinearUnitCodeFootSears1922Trunc = 9300, LinearUnitCodeChainSears1922Trunc = 9301,
        LinearUnitCodeLinkSears1922Trunc = 9302, LinearUnitCodeDecimeter = 109005,
        LinearUnitCodeCentimeter = 109006, LinearUnitCodeMillimeter = 109007,
        LinearUnitCodeInch = 109008, LinearUnitCodeInchUS = 109009, LinearUnitCodeRod = 109010,
        LinearUnitCodeRodUS = 109011, LinearUnitCodeNauticalMileUS = 109012,
        LinearUnitCodeNauticalMileUK = 109013, LinearUnitCodeKm50 = 109030,
        LinearUnitCodeKm150 = 109031
    };
    Q_ENUM(LinearUnitCode)
    enum MapStatus : int { MapStatusUninitialized, MapStatusInitializing, MapStatusReady };
    Q_ENUM(MapStatus)
    enum MarkerAngleAlignment : int { MarkerAngleAlignmentScreen, MarkerAngleAlignmentNorth };
    Q_ENUM(MarkerAngleAlignment)
    enum MarkerRotationMode : int {
        MarkerRotationModeAroundMarkerOrigin, MarkerRotationModeAroundMarkerCenter
    };
    Q_ENUM(MarkerRotationMode)
    enum MgrsConversionMode : int {
        MgrsConversionModeAutomatic, MgrsConversionModeNewStyle, MgrsConversionModeOldStyle,
        MgrsConversionModeNewWith180InZone01, MgrsConversionModeOldWith180InZone01
    };
    Q_ENUM(MgrsConversionMode)
    enum MouseWheelZoomDirection : int {
        MouseWheelZoomDirectionForwardZoomIn, MouseWheelZoomDirectionForwardZoomOut
    };
    Q_ENUM(MouseWheelZoomDirection)
    enum MoveOperation : int {
        MoveOperationUp, MoveOperationDown, MoveOperationToTop, MoveOperationToBottom
    };
    Q_ENUM(MoveOperation)
    enum DKOutputLine : int {
        DKOutputLineNoLine, DKOutputLineStraight, DKOutputLineTrueShape,
        DKOutputLineTrueShapeWithMeasure, DKOutputLineServerDefault
    };
    Q_ENUM(DKOutputLine)
    enum DKOutputPolygon : int {
        DKOutputPolygonNoOutput, DKOutputPolygonSimplified, DKOutputPolygonDetailed,
        DKOutputPolygonServerDefault
    };
    Q_ENUM(DKOutputPolygon)
    enum DKTimeOfDayUsage : int {
        DKTimeOfDayUsageStartTime, DKTimeOfDayUsageEndTime, DKTimeOfDayUsageNotUsed,
        DKTimeOfDayUsageServerDefault
    };
    Q_ENUM(DKTimeOfDayUsage)
    enum DKTravelDirection : int {
        DKTravelDirectionFromFacility, DKTravelDirectionToFacility, DKTravelDirectionServerDefault
    };
    Q_ENUM(DKTravelDirection)
    enum NormalizationType : int {
        NormalizationTypeNoType, NormalizationTypeNormalizeByField, NormalizationTypeNormalizeByLog,
        NormalizationTypeNormalizeByPercentOfTotal
    };
    Q_ENUM(NormalizationType)
    enum OAuthMode : int { OAuthModeNoType, OAuthModeUser, OAuthModeApp };
    Q_ENUM(OAuthMode)
    enum OrderByFields : int { OrderByFieldsAscending, OrderByFieldsDescending };
    Q_ENUM(OrderByFields)
    enum ParamDirection : int { ParamDirectionInput, ParamDirectionOutput };
    Q_ENUM(ParamDirection)
    enum ParamType : int { ParamTypeRequired, ParamTypeOptional, ParamTypeDerived };
    Q_ENUM(ParamType)
    enum PortalAccess : int {
        PortalAccessOrganization, PortalAccessPrivate, PortalAccessPublic, PortalAccessShared
    };
    Q_ENUM(PortalAccess)
    enum PortalFileType : int {
        PortalFileTypeUnknown = -1, PortalFileTypeCSV, PortalFileTypeShapefile,
        PortalFileTypeTilePackage, PortalFileTypeFeatureService, PortalFileTypeFeatureCollection,
        PortalFileTypeServiceDefinition
    };
    Q_ENUM(PortalFileType)
#define KARTIX_ENUMERATOR(name, literal) PortalItemType##name,
    enum PortalItemType : int { PortalItemTypeUnknown = -1, KARTIX_PORTAL_ITEM_TYPES(KARTIX_ENUMERATOR) };
#undef KARTIX_ENUMERATOR
    Q_ENUM(PortalItemType)
    enum PortalMode : int { PortalModeUnknown = -1, PortalModeMultiTenant, PortalModeSingleTenant };
    Q_ENUM(PortalMode)
    enum PortalReadyState : int {
        PortalReadyStateUninitialized, PortalReadyStateLoading, PortalReadyStateError,
        PortalReadyStateComplete, PortalReadyStateAborting
    };
    Q_ENUM(PortalReadyState)
    enum PortalRequestMethod : int { PortalRequestMethodGet, PortalRequestMethodPost };
    Q_ENUM(PortalRequestMethod)
    enum PortalSortOrder : int { PortalSortOrderAscending, PortalSortOrderDescending };
    Q_ENUM(PortalSortOrder)
    enum PortalStatus : int {
        PortalStatusUnknown = -1, PortalStatusPartial, PortalStatusProcessing, PortalStatusFailed,
        PortalStatusCompleted
    };
    Q_ENUM(PortalStatus)
    enum PositionChangeType : int {
        PositionChangeTypeNoChange, PositionChangeTypePosition, PositionChangeTypeAltitude,
        PositionChangeTypeCourseOrSpeed = 4, PositionChangeTypeSatellites = 8,
        PositionChangeTypeQuality = 16, PositionChangeTypeFixStatus = 32
    };
    Q_ENUM(PositionChangeType)
    enum QueryMode : int { QueryModeOnDemand, QueryModeSelectionOnly, QueryModeSnapshot };
    Q_ENUM(QueryMode)
    enum QueryOption : int { QueryOptionUseFilter, QueryOptionNone, QueryOptionAll };
    Q_ENUM(QueryOption)
    enum RelationshipCardinality : int {
        RelationshipCardinalityNoCardinality, RelationshipCardinalityOneToOne,
        RelationshipCardinalityOneToMany, RelationshipCardinalityManyToMany
    };
    Q_ENUM(RelationshipCardinality)
    enum RelationshipRole : int {
        RelationshipRoleNoRole, RelationshipRoleOrigin, RelationshipRoleDestination
    };
    Q_ENUM(RelationshipRole)
    enum RendererType : int {
        RendererTypeNoType, RendererTypeSimple, RendererTypeUniqueValue, RendererTypeClassBreak
    };
    Q_ENUM(RendererType)
    enum RenderingMode : int { RenderingModeStatic, RenderingModeDynamic };
    Q_ENUM(RenderingMode)
    enum RoutingManeuver : int {
        RoutingManeuverUnknown, RoutingManeuverStop, RoutingManeuverStraight,
        RoutingManeuverBearLeft, RoutingManeuverBearRight, RoutingManeuverTurnLeft,
        RoutingManeuverTurnRight, RoutingManeuverSharpLeft, RoutingManeuverSharpRight,
        RoutingManeuverUTurn, RoutingManeuverFerry, RoutingManeuverRoundabout,
        RoutingManeuverHighwayMerge, RoutingManeuverHighwayExit, RoutingManeuverHighwayChange,
        RoutingManeuverForkCenter, RoutingManeuverForkLeft, RoutingManeuverForkRight,
        RoutingManeuverDepart, RoutingManeuverTripItem, RoutingManeuverEndOfFerry,
        RoutingManeuverRampRight, RoutingManeuverRampLeft, RoutingManeuverTurnLeftRight,
        RoutingManeuverTurnRightLeft, RoutingManeuverTurnRightRight, RoutingManeuverTurnLeftLeft,
        RoutingManeuverPedestrianRamp, RoutingManeuverElevator, RoutingManeuverEscalator,
        RoutingManeuverStairs, RoutingManeuverDoorPassage
    };
    Q_ENUM(RoutingManeuver)
    enum SatelliteSystem : int { SatelliteSystemGpg, SatelliteSystemSbas, SatelliteSystemGlonass };
    Q_ENUM(SatelliteSystem)
    enum SelectionMethod : int { SelectionMethodAdd, SelectionMethodNew, SelectionMethodSubtract };
    Q_ENUM(SelectionMethod)
    enum SimpleFillSymbolStyle : int {
        SimpleFillSymbolStyleBackwardDiagonal, SimpleFillSymbolStyleCross,
        SimpleFillSymbolStyleDiagonalCross, SimpleFillSymbolStyleForwardDiagonal,
        SimpleFillSymbolStyleHorizontal, SimpleFillSymbolStyleNull, SimpleFillSymbolStyleSolid,
        SimpleFillSymbolStyleVertical
    };
    Q_ENUM(SimpleFillSymbolStyle)
    enum SimpleLineSymbolStyle : int {
        SimpleLineSymbolStyleDash, SimpleLineSymbolStyleDashDot, SimpleLineSymbolStyleDashDotDot,
        SimpleLineSymbolStyleDot, SimpleLineSymbolStyleNull, SimpleLineSymbolStyleSolid
    };
    Q_ENUM(SimpleLineSymbolStyle)
    enum SimpleMarkerSymbolStyle : int {
        SimpleMarkerSymbolStyleCircle, SimpleMarkerSymbolStyleCross, SimpleMarkerSymbolStyleDiamond,
        SimpleMarkerSymbolStyleSquare, SimpleMarkerSymbolStyleX, SimpleMarkerSymbolStyleTriangle
    };
    Q_ENUM(SimpleMarkerSymbolStyle)
    enum SolveCode : int {
        SolveCodeInsufficientNumberOfStops, SolveCodeStopUnlocated,
        SolveCodeStopLocatedOnNonTraversableElement, SolveCodeStopLocatedOnSoftRestrictedElement,
        SolveCodePointBarrierUnlocated, SolveCodePointBarrierInvalidAddedCostAttributeName,
        SolveCodeLineBarrierInvalidScaledCostAttributeName,
        SolveCodeLineBarrierDoesNotCoverAnyNetworkElements,
        SolveCodePolygonBarrierInvalidScaledCostAttributeName,
        SolveCodePolygonBarrierDoesNotCoverAnyNetworkElements, SolveCodeInvalidImpedanceAttribute,
        SolveCodeInvalidRestrictionAttribute, SolveCodeInvalidAccumulateAttribute,
        SolveCodeInvalidDirectionsTimeAttribute, SolveCodeInvalidDirectionsDistanceAttribute,
        SolveCodeInvalidAttributeParametersAttributeName,
        SolveCodeInvalidAttributeParametersParameterName,
        SolveCodeInvalidAttributeParametersValueType,
        SolveCodeInvalidAttributeParametersRestrictionUsage,
        SolveCodeNuetralAttributeParametersRestrictionUsageValue,
        SolveCodeTraversedSoftRestrictionElement, SolveCodeNetworkHasNoHierarchyAttributes,
        SolveCodeNoPathFoundBetweenStops, SolveCodeUndefinedInputSpatialReference,
        SolveCodeUndefinedOuputSpatialReference, SolveCodeInvalidDirectionsStyle,
        SolveCodeInvalidDirectionsLanguage, SolveCodeDirectionsTimeAndImpedanceAttributeMismatch,
        SolveCodeInvalidDirectionsRoadClassAttribute, SolveCodeLocalStartTimeInvalid,
        SolveCodeUTCStartTimeAtStopsInvalid, SolveCodeStopsLocalTimeWindowInvalid,
        SolveCodeStopsUTCTimeWindowInvalid, SolveCodeStopsTimeWindowInverted, SolveCodeUnknownError
    };
    Q_ENUM(SolveCode)
    enum SpatialReferenceType : int {
        SpatialReferenceTypeGeographic, SpatialReferenceTypeLocal, SpatialReferenceTypeProjected
    };
    Q_ENUM(SpatialReferenceType)
    enum SpatialRelationship : int {
        SpatialRelationshipContains, SpatialRelationshipCrosses,
        SpatialRelationshipEnvelopeIntersects, SpatialRelationshipIndexIntersects,
        SpatialRelationshipIntersects, SpatialRelationshipOverlaps, SpatialRelationshipTouches,
        SpatialRelationshipWithin
    };
    Q_ENUM(SpatialRelationship)
    enum StatisticsType : int {
        StatisticsTypeCount, StatisticsTypeSum, StatisticsTypeMin, StatisticsTypeMax,
        StatisticsTypeAverage, StatisticsTypeStandardDeviation, StatisticsTypeVariance,
        StatisticsTypeNoType
    };
    Q_ENUM(StatisticsType)
    enum SymbolDictionaryType : int { SymbolDictionaryTypeMil2525C, SymbolDictionaryTypeApp6B };
    Q_ENUM(SymbolDictionaryType)
    enum SymbolType : int {
        SymbolTypeSymbol, SymbolTypeMarkerSymbol, SymbolTypeLineSymbol, SymbolTypeFillSymbol,
        SymbolTypeCompositeSymbol = 6, SymbolTypeSimpleMarkerSymbol, SymbolTypePictureMarkerSymbol,
        SymbolTypeTextureFontMarkerSymbol, SymbolTypeTextSymbol, SymbolTypeSimpleLineSymbol,
        SymbolTypeSimpleFillSymbol, SymbolTypePictureFillSymbol
    };
    Q_ENUM(SymbolType)
    enum SyncDirection : int { SyncDirectionDownload, SyncDirectionUpload, SyncDirectionBidirectional };
    Q_ENUM(SyncDirection)
    enum SyncModel : int { SyncModelGeodatabase, SyncModelLayer };
    Q_ENUM(SyncModel)
    enum TimeOptionsUnits : int {
        TimeOptionsUnitsUnknown, TimeOptionsUnitsCenturies, TimeOptionsUnitsDecades,
        TimeOptionsUnitsYears, TimeOptionsUnitsMonths, TimeOptionsUnitsWeeks, TimeOptionsUnitsDays,
        TimeOptionsUnitsHours, TimeOptionsUnitsMinutes, TimeOptionsUnitsSeconds,
        TimeOptionsUnitsMilliseconds
    };
    Q_ENUM(TimeOptionsUnits)
    enum UnitType : int { UnitTypeLinear, UnitTypeAngular, UnitTypeArea, UnitTypeNoType };
    Q_ENUM(UnitType)
    enum UtmConversionMode : int {
        UtmConversionModeNoMode, UtmConversionModeUseNorthSouthLatitudeIndicators
    };
    Q_ENUM(UtmConversionMode)
    enum UTurnRestriction : int {
        UTurnRestrictionAllowBacktrack, UTurnRestrictionAtDeadEndsOnly, UTurnRestrictionNoBackTrack,
        UTurnRestrictionAtDeadEndsAndIntersections, UTurnRestrictionServerDefault
    };
    Q_ENUM(UTurnRestriction)
    enum VerticalAlignment : int {
        VerticalAlignmentBottom, VerticalAlignmentMiddle, VerticalAlignmentTop,
        VerticalAlignmentBaseLine
    };
    Q_ENUM(VerticalAlignment)
    enum WorkspaceFactoryType : int {
        WorkspaceFactoryTypeVyx, WorkspaceFactoryTypeShapeFile, WorkspaceFactoryTypeFileGeodatabase,
        WorkspaceFactoryTypeRaster, WorkspaceFactoryTypeNoType
    };
    Q_ENUM(WorkspaceFactoryType)

    // The state of one asynchronous operation each.
    enum ApplyEditsStatus : int {
        ApplyEditsStatusReady, ApplyEditsStatusInProgress, ApplyEditsStatusCompleted,
        ApplyEditsStatusErrored
    };
    Q_ENUM(ApplyEditsStatus)
    enum AttachmentEditStatus : int {
        AttachmentEditStatusReady, AttachmentEditStatusInProgress, AttachmentEditStatusCompleted,
        AttachmentEditStatusErrored
    };
    Q_ENUM(AttachmentEditStatus)
    enum BatchGeocodeStatus : int {
        BatchGeocodeStatusReady, BatchGeocodeStatusInProgress, BatchGeocodeStatusCompleted,
        BatchGeocodeStatusErrored
    };
    Q_ENUM(BatchGeocodeStatus)
    enum FeatureServiceInfoStatus : int {
        FeatureServiceInfoStatusReady, FeatureServiceInfoStatusInProgress,
        FeatureServiceInfoStatusCompleted, FeatureServiceInfoStatusErrored
    };
    Q_ENUM(FeatureServiceInfoStatus)
    enum FindStatus : int {
        FindStatusReady, FindStatusInProgress, FindStatusCompleted, FindStatusErrored
    };
    Q_ENUM(FindStatus)
    enum FindTaskStatus : int {
        FindTaskStatusReady, FindTaskStatusInProgress, FindTaskStatusCompleted,
        FindTaskStatusErrored
    };
    Q_ENUM(FindTaskStatus)
    enum GenerateStatus : int {
        GenerateStatusReady, GenerateStatusInProgress, GenerateStatusCompleted,
        GenerateStatusErrored
    };
    Q_ENUM(GenerateStatus)
    enum GeocodeStatus : int {
        GeocodeStatusReady, GeocodeStatusInProgress, GeocodeStatusCompleted, GeocodeStatusErrored
    };
    Q_ENUM(GeocodeStatus)
    enum IdentifyTaskStatus : int {
        IdentifyTaskStatusReady, IdentifyTaskStatusInProgress, IdentifyTaskStatusCompleted,
        IdentifyTaskStatusErrored
    };
    Q_ENUM(IdentifyTaskStatus)
    enum MapServiceInfoStatus : int {
        MapServiceInfoStatusReady, MapServiceInfoStatusInProgress, MapServiceInfoStatusCompleted,
        MapServiceInfoStatusErrored
    };
    Q_ENUM(MapServiceInfoStatus)
    enum PortalRequestStatus : int {
        PortalRequestStatusReady, PortalRequestStatusInProgress, PortalRequestStatusCompleted,
        PortalRequestStatusErrored
    };
    Q_ENUM(PortalRequestStatus)
    enum QueryAttachmentInfosStatus : int {
        QueryAttachmentInfosStatusReady, QueryAttachmentInfosStatusInProgress,
        QueryAttachmentInfosStatusCompleted, QueryAttachmentInfosStatusErrored
    };
    Q_ENUM(QueryAttachmentInfosStatus)
    enum QueryFeaturesStatus : int {
        QueryFeaturesStatusReady, QueryFeaturesStatusInProgress, QueryFeaturesStatusCompleted,
        QueryFeaturesStatusErrored
    };
    Q_ENUM(QueryFeaturesStatus)
    enum QueryIdsStatus : int {
        QueryIdsStatusReady, QueryIdsStatusInProgress, QueryIdsStatusCompleted,
        QueryIdsStatusErrored
    };
    Q_ENUM(QueryIdsStatus)
    enum QueryRelatedRecordsStatus : int {
        QueryRelatedRecordsStatusReady, QueryRelatedRecordsStatusInProgress,
        QueryRelatedRecordsStatusCompleted, QueryRelatedRecordsStatusErrored
    };
    Q_ENUM(QueryRelatedRecordsStatus)
    enum QueryRelatedStatus : int {
        QueryRelatedStatusReady, QueryRelatedStatusInProgress, QueryRelatedStatusCompleted,
        QueryRelatedStatusErrored
    };
    Q_ENUM(QueryRelatedStatus)
    enum QueryTaskStatus : int {
        QueryTaskStatusReady, QueryTaskStatusInProgress, QueryTaskStatusCompleted,
        QueryTaskStatusErrored
    };
    Q_ENUM(QueryTaskStatus)
    enum RelationshipQueryTaskStatus : int {
        RelationshipQueryTaskStatusReady, RelationshipQueryTaskStatusInProgress,
        RelationshipQueryTaskStatusCompleted, RelationshipQueryTaskStatusErrored
    };
    Q_ENUM(RelationshipQueryTaskStatus)
    enum RetrieveAttachmentStatus : int {
        RetrieveAttachmentStatusReady, RetrieveAttachmentStatusInProgress,
        RetrieveAttachmentStatusCompleted, RetrieveAttachmentStatusErrored
    };
    Q_ENUM(RetrieveAttachmentStatus)
    enum ReverseGeocodeStatus : int {
        ReverseGeocodeStatusReady, ReverseGeocodeStatusInProgress, ReverseGeocodeStatusCompleted,
        ReverseGeocodeStatusErrored
    };
    Q_ENUM(ReverseGeocodeStatus)
    enum SelectFeaturesStatus : int {
        SelectFeaturesStatusReady, SelectFeaturesStatusInProgress, SelectFeaturesStatusCompleted,
        SelectFeaturesStatusErrored
    };
    Q_ENUM(SelectFeaturesStatus)
    enum SolveStatus : int {
        SolveStatusReady, SolveStatusInProgress, SolveStatusCompleted, SolveStatusErrored
    };
    Q_ENUM(SolveStatus)
    enum SyncStatus : int {
        SyncStatusReady, SyncStatusInProgress, SyncStatusCompleted, SyncStatusErrored
    };
    Q_ENUM(SyncStatus)
    enum ExportStatus : int {
        ExportStatusReady, ExportStatusInProgress, ExportStatusCompleted, ExportStatusErrored
    };
    Q_ENUM(ExportStatus)
    enum EstimateStatus : int {
        EstimateStatusReady, EstimateStatusInProgress, EstimateStatusCompleted,
        EstimateStatusErrored
    };
    Q_ENUM(EstimateStatus)
    // clang-format on
};

/*
 * Registers the listed enumerations with Qt's meta-type system, so that their values can travel in
 * a QVariant and through queued signals by type id. One helper takes the whole list as template
 * arguments and makes a call for each. This has to run before code looks up one of the types by
 * its name. A second run does no harm, as Qt then gives the same ids.
 */
#include "runtime_qml/base/qml_enums.h"

namespace {

// The fold over the comma operator registers the types from left to right, ActionType first, and
// drops the ids. A type not declared to the meta-type system stops the compilation here.
template <class... Enumerations>
void registerEnumerations() {
    (qRegisterMetaType<Enumerations>(), ...);
}

} // namespace

// A new enumeration has to be added to this list by hand, since nothing here reports one that was
// left out.
void QmlEnums::registerMetaTypes() {
    registerEnumerations<
        ActionType, AngularUnitCode, AnimationMode, AreaUnitCode, AttributeUnits,
        AuthenticationType, AutoPanMode, Category, DataSourceType, DateDisplayPattern,
        DirectionsLengthUnit, DirectionsOutputType, DirectionsStringType, DomainType, DrawingTool,
        EditOperation, VorlUnit, ExecutionType, FeatureIteratorType, FeatureResultType,
        FeatureTableStatus, FeatureTableType, FieldType, GarsConversionMode,
        GeodatabaseResponseType, GeodatabaseStatus, GeometryEngineJoinType, GeometryType, GridType,
        HorizontalAlignment, ImageFormat, JobStatus, JoinTableDataSourceJoinType, LayerMode,
        LabelPlacement, LayerSourceType, LayerStatus, LayerType, LinearUnitCode, MapStatus,
        MarkerAngleAlignment, MarkerRotationMode, MgrsConversionMode, MouseWheelZoomDirection,
        MoveOperation, DKOutputLine, DKOutputPolygon, DKTimeOfDayUsage, DKTravelDirection,
        NormalizationType, OAuthMode, OrderByFields, ParamDirection, ParamType, PortalAccess,
        PortalFileType, PortalItemType, PortalMode, PortalReadyState, PortalRequestMethod,
        PortalSortOrder, PortalStatus, PositionChangeType, QueryMode, QueryOption,
        RelationshipCardinality, RelationshipRole, RendererType, RenderingMode, RoutingManeuver,
        SatelliteSystem, SelectionMethod, SimpleFillSymbolStyle, SimpleLineSymbolStyle,
        SimpleMarkerSymbolStyle, SolveCode, SpatialReferenceType, SpatialRelationship,
        StatisticsType, SymbolDictionaryType, SymbolType, SyncDirection, SyncModel,
        TimeOptionsUnits, UnitType, UtmConversionMode, UTurnRestriction, VerticalAlignment,
        WorkspaceFactoryType, ApplyEditsStatus, AttachmentEditStatus, BatchGeocodeStatus,
        FeatureServiceInfoStatus, FindStatus, FindTaskStatus, GenerateStatus, GeocodeStatus,
        IdentifyTaskStatus, MapServiceInfoStatus, PortalRequestStatus, QueryAttachmentInfosStatus,
        QueryFeaturesStatus, QueryIdsStatus, QueryRelatedRecordsStatus, QueryRelatedStatus,
        QueryTaskStatus, RelationshipQueryTaskStatus, RetrieveAttachmentStatus,
        ReverseGeocodeStatus, SelectFeaturesStatus, SolveStatus, SyncStatus, ExportStatus,
        EstimateStatus>();
}

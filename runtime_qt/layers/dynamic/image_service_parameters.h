#pragma once

#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/geometry/point.h"
#include "runtime_qt/services/map_service/pixel_type.h"

#include <optional>

namespace VorlRuntimeQt {

using ImageFormat = QmlEnums::ImageFormat;
using enum QmlEnums::ImageFormat;

// How pixels are resampled.
enum RSP : int {
    RSPBilinearInterpolation,
    RSPCubicConvolution,
    RSPMajority,
    RSPNearestNeighbor,
};

enum MosaicRuleMethod : int {
    MosaicRuleMethodNone,
    MosaicRuleMethodAttribute,
    MosaicRuleMethodCenter,
    MosaicRuleMethodLockRaster,
    MosaicRuleMethodNadir,
    MosaicRuleMethodNorthwest,
    MosaicRuleMethodSeamline,
    MosaicRuleMethodViewpoint,
};

enum MosaicRuleOperation : int {
    MosaicRuleOperationBlend,
    MosaicRuleOperationFirst,
    MosaicRuleOperationLast,
    MosaicRuleOperationMax,
    MosaicRuleOperationMean,
    MosaicRuleOperationMin,
};

// How an image service chooses and blends the rasters of a mosaic. What has not been set is left
// to the service.
class MosaicRule : public Object {
    Q_OBJECT

public:
    using Object::Object;

    MosaicRuleMethod method() const { return method_.value_or(MosaicRuleMethodNone); }
    void setMethod(MosaicRuleMethod method) { method_ = method; }
    MosaicRuleOperation operation() const { return operation_.value_or(MosaicRuleOperationFirst); }
    void setOperation(MosaicRuleOperation operation) { operation_ = operation; }

    bool isAscending() const { return ascending_; }
    void setAscending(bool value) { ascending_ = value; }
    QList<int> lockRasterIds() const { return lockRasterIds_; }
    void setLockRasterIds(const QList<int>& value) { lockRasterIds_ = value; }
    QList<int> objectIds() const { return objectIds_; }
    void setObjectIds(const QList<int>& value) { objectIds_ = value; }
    QString sortField() const { return sortField_; }
    void setSortField(const QString& value) { sortField_ = value; }
    QString sortValue() const { return sortValue_; }
    void setSortValue(const QString& value) { sortValue_ = value; }
    QString where() const { return where_; }
    void setWhere(const QString& value) { where_ = value; }
    Point viewpoint() const { return viewpoint_; }
    void setViewpoint(const Point& value) { viewpoint_ = value; }

    QString toJson() const;
    QString toString() const;

    // Whether the two read alike in `toString`.
    bool operator==(const MosaicRule* other) const {
        return other && toString() == other->toString();
    }

private:
    std::optional<MosaicRuleMethod> method_;
    std::optional<MosaicRuleOperation> operation_;
    bool ascending_ = false;
    QList<int> lockRasterIds_;
    QList<int> objectIds_;
    QString sortField_;
    QString sortValue_;
    QString where_;
    Point viewpoint_;
};

// A function with which an image service processes its picture. Arguments given as a map win over
// those given as JSON text.
class RasterFunction : public Object {
    Q_OBJECT

public:
    using Object::Object;

    QString functionName() const { return functionName_; }
    void setFunctionName(const QString& value) { functionName_ = value; }
    QString arguments() const { return arguments_; }
    void setArguments(const QString& value) { arguments_ = value; }
    QVariantMap argumentsAsMap() const { return argumentsAsMap_; }
    void setArgumentsAsMap(const QVariantMap& value) { argumentsAsMap_ = value; }
    QString variableName() const { return variableName_; }
    void setVariableName(const QString& value) { variableName_ = value; }

    QString toJson() const;
    QString toString() const;

    // Whether the two read alike in `toString`.
    bool operator==(const RasterFunction* other) const {
        return other && toString() == other->toString();
    }

private:
    QString functionName_;
    QString arguments_;
    QVariantMap argumentsAsMap_;
    QString variableName_;
};

// What an image service is told about the picture to make. Nothing is checked here.
class ImageServiceParameters : public Object {
    Q_OBJECT

public:
    using Object::Object;

    // Unknown texts read as JpgPng, Unknown and NearestNeighbor.
    static QString imageFormatToString(ImageFormat format);
    static ImageFormat imageFormatFromString(const QString& text);
    static QString pixelTypeToString(PixelType type) {
        return VorlRuntimeQt::pixelTypeToString(type);
    }
    static PixelType pixelTypeFromString(const QString& text) {
        return VorlRuntimeQt::pixelTypeFromString(text);
    }
    static QString RSPToString(RSP method);
    static RSP RSPFromString(const QString& text);

    // Each of these three is sent once it has been set.
    ImageFormat format() const { return format_.value_or(ImageFormatJpgPng); }
    void setFormat(ImageFormat value) { format_ = value; }
    bool formatSet() const { return format_.has_value(); }
    PixelType pixelType() const { return pixelType_.value_or(PixelTypeUnknown); }
    void setPixelType(PixelType value) { pixelType_ = value; }
    bool pixelTypeSet() const { return pixelType_.has_value(); }
    RSP interpolation() const { return interpolation_.value_or(RSPNearestNeighbor); }
    void setInterpolation(RSP value) { interpolation_ = value; }
    bool interpolationSet() const { return interpolation_.has_value(); }

    // -1 leaves the first two to the service.
    int noData() const { return noData_; }
    void setNoData(int value) { noData_ = value; }
    int compressionQuality() const { return compressionQuality_; }
    void setCompressionQuality(int value) { compressionQuality_ = value; }
    QList<int> bandIds() const { return bandIds_; }
    void setBandIds(const QList<int>& value) { bandIds_ = value; }

    // These stay the caller's, and count as unset once deleted.
    MosaicRule* mosaicRule() const { return mosaicRule_; }
    void setMosaicRule(MosaicRule* rule) { mosaicRule_ = rule; }
    RasterFunction* renderingRule() const { return renderingRule_; }
    void setRenderingRule(RasterFunction* rule) { renderingRule_ = rule; }

    // The settings as items of a request's query.
    QHash<QString, QString> toQuery() const;
    QString toString() const;

private:
    std::optional<ImageFormat> format_;
    std::optional<PixelType> pixelType_;
    std::optional<RSP> interpolation_;
    int noData_ = -1;
    int compressionQuality_ = -1;
    QList<int> bandIds_;
    QPointer<MosaicRule> mosaicRule_;
    QPointer<RasterFunction> renderingRule_;
};

} // namespace VorlRuntimeQt

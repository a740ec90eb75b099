#pragma once

#include "Components/PrimitiveComponent.h"
#include "Math/InterpCurve.h"
#include "SplineComponent.generated.h"

UENUM(BlueprintType)
namespace ESplinePointType
{
	enum Type : int
	{
		Linear,
		Curve, // The tangents are computed from the neighbouring points.
		Constant,
		CurveClamped,
		CurveCustomTangent,
	};
}

UENUM(BlueprintType)
namespace ESplineCoordinateSpace
{
	enum Type : int
	{
		Local,
		World,
	};
}

/** The description of a point that is added to a spline. */
USTRUCT(BlueprintType)
struct ENGINE_API FSplinePoint
{
	GENERATED_BODY()

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SplinePoint)
	float InputKey = 0.f;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SplinePoint)
	FVector Position = FVector::ZeroVector;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SplinePoint)
	FVector ArriveTangent = FVector::ZeroVector;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SplinePoint)
	FVector LeaveTangent = FVector::ZeroVector;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SplinePoint)
	FRotator Rotation = FRotator::ZeroRotator;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SplinePoint)
	FVector Scale = FVector::OneVector;

	UPROPERTY(EditAnywhere, BlueprintReadWrite, Category=SplinePoint)
	TEnumAsByte<ESplinePointType::Type> Type = ESplinePointType::Curve;

	FSplinePoint() = default;
	FSplinePoint(float InInputKey, const FVector& InPosition)
		: InputKey(InInputKey)
		, Position(InPosition)
	{}
	FSplinePoint(float InInputKey, const FVector& InPosition, ESplinePointType::Type InType, const FRotator& InRotation = FRotator::ZeroRotator,
		const FVector& InScale = FVector::OneVector)
		: InputKey(InInputKey)
		, Position(InPosition)
		, Rotation(InRotation)
		, Scale(InScale)
		, Type(InType)
	{}
	FSplinePoint(float InInputKey, const FVector& InPosition, const FVector& InArriveTangent, const FVector& InLeaveTangent,
		const FRotator& InRotation = FRotator::ZeroRotator, const FVector& InScale = FVector::OneVector,
		ESplinePointType::Type InType = ESplinePointType::CurveCustomTangent)
		: InputKey(InInputKey)
		, Position(InPosition)
		, ArriveTangent(InArriveTangent)
		, LeaveTangent(InLeaveTangent)
		, Rotation(InRotation)
		, Scale(InScale)
		, Type(InType)
	{}
};

/** The compact form of a spline point, in which actors save and replicate their shape. */
USTRUCT(BlueprintType)
struct ENGINE_API FSplinePointData
{
	GENERATED_BODY()

	UPROPERTY(SaveGame, EditAnywhere, BlueprintReadWrite, Category=SplinePoint)
	FVector Location = FVector::ZeroVector;

	UPROPERTY(SaveGame, EditAnywhere, BlueprintReadWrite, Category=SplinePoint)
	FVector ArriveTangent = FVector::ZeroVector;

	UPROPERTY(SaveGame, EditAnywhere, BlueprintReadWrite, Category=SplinePoint)
	FVector LeaveTangent = FVector::ZeroVector;

	FSplinePointData() = default;
	FSplinePointData(const FVector& InLocation, const FVector& InTangent)
		: FSplinePointData(InLocation, InTangent, InTangent)
	{}
	FSplinePointData(const FVector& InLocation, const FVector& InArriveTangent, const FVector& InLeaveTangent)
		: Location(InLocation)
		, ArriveTangent(InArriveTangent)
		, LeaveTangent(InLeaveTangent)
	{}

	friend FArchive& operator<<(FArchive& Ar, FSplinePointData& Point) { return Ar << Point.Location << Point.ArriveTangent << Point.LeaveTangent; }
};

/** The curves of a spline, and the table from distance to input key. */
USTRUCT()
struct ENGINE_API FSplineCurves
{
	GENERATED_BODY()

	FInterpCurveVector Position;
	FInterpCurveQuat Rotation;
	FInterpCurveVector Scale;
	FInterpCurveFloat ReparamTable; // Maps distance to input key, with linear interpolation.

	/** Computes the automatic tangents and rebuilds the distance table. The same points always give the same table. */
	void UpdateSpline(bool bClosedLoop = false, bool bStationaryEndpoints = false, int32 ReparamStepsPerSegment = 10, bool bLoopPositionOverride = false,
		float LoopPosition = 0.f, const FVector& Scale3D = FVector::OneVector);
	/** Returns the length of a segment from its start up to Param, which runs from 0 to 1. */
	float GetSegmentLength(const int32 Index, const float Param, bool bClosedLoop = false, const FVector& Scale3D = FVector::OneVector) const;
	float GetSplineLength() const { return ReparamTable.Points.Num() > 0 ? ReparamTable.Points.Last().InVal : 0.f; }

	bool Serialize(FArchive& Ar);
	bool operator==(const FSplineCurves& Other) const { return Position == Other.Position && Rotation == Other.Rotation && Scale == Other.Scale; }
};

template<> struct TStructOpsTypeTraits<FSplineCurves> : public TStructOpsTypeTraitsBase2<FSplineCurves>
{
	enum
	{
		WithSerializer = true,
		WithIdenticalViaEquality = true
	};
};

/** A curve through points in space, each with a rotation and a scale. Positions on it are given by input key or by distance. */
UCLASS(ClassGroup=Utility, ShowCategories=(Mobility), HideCategories=(Physics, Collision, Lighting, Rendering, Mobile), meta=(BlueprintSpawnableComponent))
class ENGINE_API USplineComponent : public UPrimitiveComponent
{
	GENERATED_BODY()

public:
	USplineComponent(const FObjectInitializer& ObjectInitializer = FObjectInitializer::Get());

	UPROPERTY()
	FSplineCurves SplineCurves;

	/** Points that content sets to replace those of the constructor. If all input keys are zero, the points are numbered in order. */
	UPROPERTY(EditAnywhere, Category=Points)
	TArray<FSplinePoint> DefaultPoints;

	/** The number of steps per segment in the distance table; more steps give more accurate distances. */
	UPROPERTY(EditAnywhere, AdvancedDisplay, Category=Spline)
	int32 ReparamStepsPerSegment = 10;

	/** The time that it takes to travel along the whole spline. */
	UPROPERTY(EditAnywhere, BlueprintReadWrite, AdvancedDisplay, Category=Spline)
	float Duration = 1.f;

	UPROPERTY(EditAnywhere, AdvancedDisplay, Category=Spline)
	bool bStationaryEndpoints = false;

	UPROPERTY(EditAnywhere, AdvancedDisplay, BlueprintReadOnly, Category=Spline)
	FVector DefaultUpVector = FVector::UpVector;

	// --- Points ---

	virtual void UpdateSpline();
	void AddPoint(const FSplinePoint& Point, bool bUpdateSpline = true);
	void AddPoints(const TArray<FSplinePoint>& Points, bool bUpdateSpline = true);
	void AddSplinePoint(const FVector& Position, ESplineCoordinateSpace::Type CoordinateSpace, bool bUpdateSpline = true);
	/** Appends a point that keeps the given tangents. */
	void AddSplinePointFromData(const FSplinePointData& Point, ESplineCoordinateSpace::Type CoordinateSpace, bool bUpdateSpline = true);
	void AddSplinePointAtIndex(const FVector& Position, int32 Index, ESplineCoordinateSpace::Type CoordinateSpace, bool bUpdateSpline = true);
	void RemoveSplinePoint(int32 Index, bool bUpdateSpline = true);
	/** Makes the spline run along the same curve from its last point to its first. The points keep their rotation and scale. */
	void ReverseSpline(bool bUpdateSpline = true);
	void SetSplinePoints(const TArray<FVector>& Points, ESplineCoordinateSpace::Type CoordinateSpace, bool bUpdateSpline = true);
	void SetSplineLocalPoints(const TArray<FVector>& Points) { SetSplinePoints(Points, ESplineCoordinateSpace::Local); }
	void ClearSplinePoints(bool bUpdateSpline = true);
	/** Removes all points, also those that content gave as defaults. Meant for splines that are filled with AddSplinePointFromData. */
	void ClearSplinePointsData();
	void SetLocationAtSplinePoint(int32 PointIndex, const FVector& InLocation, ESplineCoordinateSpace::Type CoordinateSpace, bool bUpdateSpline = true);
	/** Sets a point's tangents, which are then no longer computed automatically. */
	void SetTangentsAtSplinePoint(int32 PointIndex, const FVector& InArriveTangent, const FVector& InLeaveTangent, ESplineCoordinateSpace::Type CoordinateSpace,
		bool bUpdateSpline = true);
	void SetScaleAtSplinePoint(int32 PointIndex, const FVector& InScaleVector, bool bUpdateSpline = true);
	void SetDefaultUpVector(const FVector& UpVector, ESplineCoordinateSpace::Type CoordinateSpace);
	FVector GetDefaultUpVector(ESplineCoordinateSpace::Type CoordinateSpace) const;
	ESplinePointType::Type GetSplinePointType(int32 PointIndex) const;
	int32 GetNumberOfSplinePoints() const { return SplineCurves.Position.Points.Num(); }
	int32 GetNumberOfSplineSegments() const;
	FSplinePoint GetSplinePointAt(int32 PointIndex, ESplineCoordinateSpace::Type CoordinateSpace) const;
	void SetClosedLoop(bool bInClosedLoop, bool bUpdateSpline = true);
	bool IsClosedLoop() const { return bClosedLoop; }

	// --- Lengths and keys ---

	float GetSplineLength() const { return SplineCurves.GetSplineLength(); }
	float GetInputKeyAtDistanceAlongSpline(float Distance) const;
	float GetInputKeyValueAtSplinePoint(int32 PointIndex) const;
	/** Returns the index of the last point at or before the distance. */
	int32 GetSplinePointAtDistanceAlongSpline(float Distance) const
	{
		return FMath::Max(SplineCurves.Position.GetPointIndexForInputValue(GetInputKeyAtDistanceAlongSpline(Distance)), 0);
	}
	float GetDistanceAlongSplineAtSplinePoint(int32 PointIndex) const;
	float GetDistanceAlongSplineAtSplineInputKey(float InKey) const;
	float GetDistanceAlongSplineAtLocation(const FVector& InLocation, ESplineCoordinateSpace::Type CoordinateSpace) const;
	/** Returns the length of a segment from its start up to Param, which runs from 0 to 1. */
	float GetSegmentLength(const int32 Index, const float Param = 1.f) const;

	// --- By input key ---

	FVector GetLocationAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const;
	FVector GetTangentAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const;
	FVector GetDirectionAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const;
	FRotator GetRotationAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const;
	FQuat GetQuaternionAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const;
	FVector GetUpVectorAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const;
	FVector GetRightVectorAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace) const;
	/** Returns the transform at an input key. Its X axis follows the spline, and its Z axis follows the points' rotation as closely as possible. */
	FTransform GetTransformAtSplineInputKey(float InKey, ESplineCoordinateSpace::Type CoordinateSpace, bool bUseScale = false) const;
	FVector GetScaleAtSplineInputKey(float InKey) const;

	// --- By distance ---

	FVector GetLocationAtDistanceAlongSpline(float Distance, ESplineCoordinateSpace::Type CoordinateSpace) const
	{
		return GetLocationAtSplineInputKey(GetInputKeyAtDistanceAlongSpline(Distance), CoordinateSpace);
	}
	FVector GetDirectionAtDistanceAlongSpline(float Distance, ESplineCoordinateSpace::Type CoordinateSpace) const
	{
		return GetDirectionAtSplineInputKey(GetInputKeyAtDistanceAlongSpline(Distance), CoordinateSpace);
	}
	FVector GetTangentAtDistanceAlongSpline(float Distance, ESplineCoordinateSpace::Type CoordinateSpace) const
	{
		return GetTangentAtSplineInputKey(GetInputKeyAtDistanceAlongSpline(Distance), CoordinateSpace);
	}
	FQuat GetQuaternionAtDistanceAlongSpline(float Distance, ESplineCoordinateSpace::Type CoordinateSpace) const
	{
		return GetQuaternionAtSplineInputKey(GetInputKeyAtDistanceAlongSpline(Distance), CoordinateSpace);
	}
	FRotator GetRotationAtDistanceAlongSpline(float Distance, ESplineCoordinateSpace::Type CoordinateSpace) const
	{
		return GetRotationAtSplineInputKey(GetInputKeyAtDistanceAlongSpline(Distance), CoordinateSpace);
	}
	FVector GetUpVectorAtDistanceAlongSpline(float Distance, ESplineCoordinateSpace::Type CoordinateSpace) const
	{
		return GetUpVectorAtSplineInputKey(GetInputKeyAtDistanceAlongSpline(Distance), CoordinateSpace);
	}
	FVector GetRightVectorAtDistanceAlongSpline(float Distance, ESplineCoordinateSpace::Type CoordinateSpace) const
	{
		return GetRightVectorAtSplineInputKey(GetInputKeyAtDistanceAlongSpline(Distance), CoordinateSpace);
	}
	FTransform GetTransformAtDistanceAlongSpline(float Distance, ESplineCoordinateSpace::Type CoordinateSpace, bool bUseScale = false) const
	{
		return GetTransformAtSplineInputKey(GetInputKeyAtDistanceAlongSpline(Distance), CoordinateSpace, bUseScale);
	}
	FVector GetWorldLocationAtDistanceAlongSpline(float Distance) const { return GetLocationAtDistanceAlongSpline(Distance, ESplineCoordinateSpace::World); }
	FVector GetWorldDirectionAtDistanceAlongSpline(float Distance) const { return GetDirectionAtDistanceAlongSpline(Distance, ESplineCoordinateSpace::World); }
	FVector GetWorldTangentAtDistanceAlongSpline(float Distance) const { return GetTangentAtDistanceAlongSpline(Distance, ESplineCoordinateSpace::World); }

	// --- At a point ---

	FVector GetLocationAtSplinePoint(int32 PointIndex, ESplineCoordinateSpace::Type CoordinateSpace) const;
	FVector GetWorldLocationAtSplinePoint(int32 PointIndex) const { return GetLocationAtSplinePoint(PointIndex, ESplineCoordinateSpace::World); }
	FVector GetDirectionAtSplinePoint(int32 PointIndex, ESplineCoordinateSpace::Type CoordinateSpace) const
	{
		return GetDirectionAtSplineInputKey(GetInputKeyValueAtSplinePoint(PointIndex), CoordinateSpace);
	}
	FVector GetArriveTangentAtSplinePoint(int32 PointIndex, ESplineCoordinateSpace::Type CoordinateSpace) const;
	FVector GetLeaveTangentAtSplinePoint(int32 PointIndex, ESplineCoordinateSpace::Type CoordinateSpace) const;
	void GetLocationAndTangentAtSplinePoint(int32 PointIndex, FVector& Location, FVector& Tangent, ESplineCoordinateSpace::Type CoordinateSpace) const;
	void GetLocalLocationAndTangentAtSplinePoint(int32 PointIndex, FVector& LocalLocation, FVector& LocalTangent) const
	{
		GetLocationAndTangentAtSplinePoint(PointIndex, LocalLocation, LocalTangent, ESplineCoordinateSpace::Local);
	}
	FRotator GetRotationAtSplinePoint(int32 PointIndex, ESplineCoordinateSpace::Type CoordinateSpace) const
	{
		return GetRotationAtSplineInputKey(GetInputKeyValueAtSplinePoint(PointIndex), CoordinateSpace);
	}
	FVector GetScaleAtSplinePoint(int32 PointIndex) const { return GetScaleAtSplineInputKey(GetInputKeyValueAtSplinePoint(PointIndex)); }

	// --- By time, as a fraction of Duration that is mapped to a distance or an input key ---

	float GetInputKeyAtTime(float Time, bool bUseConstantVelocity) const;
	FVector GetLocationAtTime(float Time, ESplineCoordinateSpace::Type CoordinateSpace, bool bUseConstantVelocity = false) const
	{
		return GetLocationAtSplineInputKey(GetInputKeyAtTime(Time, bUseConstantVelocity), CoordinateSpace);
	}
	FVector GetDirectionAtTime(float Time, ESplineCoordinateSpace::Type CoordinateSpace, bool bUseConstantVelocity = false) const
	{
		return GetDirectionAtSplineInputKey(GetInputKeyAtTime(Time, bUseConstantVelocity), CoordinateSpace);
	}
	FTransform GetTransformAtTime(float Time, ESplineCoordinateSpace::Type CoordinateSpace, bool bUseConstantVelocity = false, bool bUseScale = false) const
	{
		return GetTransformAtSplineInputKey(GetInputKeyAtTime(Time, bUseConstantVelocity), CoordinateSpace, bUseScale);
	}

	// --- Closest to a location ---

	float FindInputKeyClosestToWorldLocation(const FVector& WorldLocation) const;
	/** Returns the distance along the spline at which it comes closest to the location. */
	float FindDistanceClosestToWorldLocation(const FVector& WorldLocation) const
	{
		return GetDistanceAlongSplineAtLocation(WorldLocation, ESplineCoordinateSpace::World);
	}
	FVector FindLocationClosestToWorldLocation(const FVector& WorldLocation, ESplineCoordinateSpace::Type CoordinateSpace) const
	{
		return GetLocationAtSplineInputKey(FindInputKeyClosestToWorldLocation(WorldLocation), CoordinateSpace);
	}
	FVector FindDirectionClosestToWorldLocation(const FVector& WorldLocation, ESplineCoordinateSpace::Type CoordinateSpace) const
	{
		return GetDirectionAtSplineInputKey(FindInputKeyClosestToWorldLocation(WorldLocation), CoordinateSpace);
	}

	/** Returns whether a segment is straight, that is, whether both unit tangents lie along the line between its two points. */
	static bool IsSegmentStraight(const FVector& Location0, const FVector& Tangent0, const FVector& Location1, const FVector& Tangent1);

	virtual FBoxSphereBounds CalcBounds(const FTransform& LocalToWorld) const override;
	virtual void PostLoad() override;

protected:
	virtual void OnRegister() override;
	virtual void OnUpdateTransform(EUpdateTransformFlags UpdateTransformFlags, ETeleportType Teleport = ETeleportType::None) override;

private:
	FVector ToLocal(const FVector& Position, ESplineCoordinateSpace::Type Space) const
	{
		return Space == ESplineCoordinateSpace::World ? GetComponentTransform().InverseTransformPosition(Position) : Position;
	}
	FVector VectorToLocal(const FVector& Vector, ESplineCoordinateSpace::Type Space) const
	{
		return Space == ESplineCoordinateSpace::World ? GetComponentTransform().InverseTransformVector(Vector) : Vector;
	}
	/** Clamps an index to the existing points. Returns INDEX_NONE if there are none. */
	int32 NearestPoint(int32 PointIndex) const
	{
		return GetNumberOfSplinePoints() == 0 ? INDEX_NONE : FMath::Clamp(PointIndex, 0, GetNumberOfSplinePoints() - 1);
	}
	void Renumber(int32 From, float Step);
	void UpdateIf(bool bUpdateSpline)
	{
		if (bUpdateSpline)
		{
			UpdateSpline();
		}
	}

	UPROPERTY(EditAnywhere, Category=Points)
	bool bClosedLoop = false;

	UPROPERTY(EditAnywhere, Category=Points, meta=(InlineEditConditionToggle=true))
	bool bLoopPositionOverride = false;

	UPROPERTY(EditAnywhere, Category=Points, meta=(EditCondition="bLoopPositionOverride"))
	float LoopPosition = 0.f;

	FVector MeasuredScale = FVector::OneVector; // the world scale that the distances were measured with
};

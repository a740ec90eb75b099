#pragma once

#include "CollisionGeometry.h"
#include "Containers/ArrayView.h"
#include "Templates/Function.h"
#include "Templates/UniquePtr.h"

/** What a query does when it meets a body: ignore it, overlap it or stop at it. */
enum class ESpatialResponse : uint8
{
	Ignore,
	Overlap,
	Block,
};

/** The responses to the 32 channels, with two bits each. */
struct FSpatialResponses
{
	uint64 Bits = 0;

	static FSpatialResponses All(ESpatialResponse Response) { return { 0x5555555555555555ull * (uint64)Response }; }
	ESpatialResponse Get(uint8 Channel) const { return (ESpatialResponse)((Bits >> (Channel * 2)) & 3); }
	void Set(uint8 Channel, ESpatialResponse Response) { Bits = (Bits & ~(3ull << (Channel * 2))) | ((uint64)Response << (Channel * 2)); }
	bool operator==(const FSpatialResponses&) const = default;
};

/** What queries need to know about a body besides its shape. */
struct FSpatialBodyInfo
{
	uint32 OwnerId = 0; // identifies the actor in lists of ignored actors; 0 if there is none
	uint32 ComponentId = 0;
	int32 Item = INDEX_NONE; // index of the instance within its component
	uint8 ObjectType = 0;
	bool bMovable = false;
	bool bQuery = true; // Traces and overlaps find the body.
	bool bPhysics = true; // Simulated bodies collide with the body.
	FSpatialResponses Responses;
	void* UserData = nullptr;
};

/** Which bodies a query finds: those that respond to a channel, or those of some object types. */
struct FSpatialFilter
{
	enum EKind : uint8
	{
		ByChannel,
		ByObjectType
	};

	EKind Kind = ByChannel;
	uint8 Channel = 0;
	bool bIgnoreOverlaps = false; // finds blocking bodies only
	bool bIgnoreBlocks = false; // finds overlapping bodies only
	bool bFindInitialOverlaps = true; // also finds bodies that the shape overlaps at its start
	bool bThroughBlocks = false; // a search for many bodies goes on behind the first one that blocks
	bool bIgnoreMovable = false;
	bool bIgnoreStatic = false;
	bool bForPhysics = false; // Finds the bodies with physics collision instead of those with query collision.
	uint32 ObjectTypes = 0; // one bit for each type
	FSpatialResponses Responses = FSpatialResponses::All(ESpatialResponse::Block);
	TArrayView<const uint32> IgnoredOwners;
	TArrayView<const uint32> IgnoredComponents;
};

/**
 * Decides between bodies at the same distance. Servers and clients add the same bodies in different orders, so what they share comes first:
 * the size, with the largest body in front, and then the place. Only bodies that are equal in both come in the order of their age.
 * Size and place are in whole units, because the transforms of two machines may differ by a rounding error.
 */
struct FSpatialRank
{
	double Size = 0;
	FVector Place = FVector::ZeroVector;
	uint32 Age = 0; // counts up with each body that is added

	PHYSICSCORE_API bool operator<(const FSpatialRank& Other) const;
};

struct FSpatialHit
{
	int32 Body = INDEX_NONE;
	FSpatialRank Rank;
	int32 Element = 0; // index of the element within the body's geometry
	bool bBlocking = false;
	bool bStartPenetrating = false;
	double Time = 1; // the share of the way at which the shape hits
	double PenetrationDepth = 0;
	FVector Location; // where the moved shape is then
	FVector ImpactPoint;
	FVector Normal; // where the two touch
	FVector ImpactNormal; // the normal of the surface that was hit
};

struct FSpatialOverlap
{
	int32 Body = INDEX_NONE;
	FSpatialRank Rank;
	bool bBlocking = false;
};

/**
 * All bodies of one world, and the queries for them. Only the game thread may change it. While nothing changes, any
 * number of threads may run queries. Each result depends only on the bodies (see FSpatialRank).
 */
class PHYSICSCORE_API FSpatialScene
{
public:
	FSpatialScene();
	~FSpatialScene();
	FSpatialScene(const FSpatialScene&) = delete;
	FSpatialScene& operator=(const FSpatialScene&) = delete;

	/** Returns the body's number, which is valid until the body is removed. Returns INDEX_NONE if the transform is not finite. */
	int32 AddBody(const TSharedPtr<const FCollisionGeometry>& Geometry, const FTransform& Transform, const FSpatialBodyInfo& Info);
	void RemoveBody(int32 Body);
	void MoveBody(int32 Body, const FTransform& Transform);
	void SetGeometry(int32 Body, const TSharedPtr<const FCollisionGeometry>& Geometry);
	void SetInfo(int32 Body, const FSpatialBodyInfo& Info);
	const FSpatialBodyInfo& GetInfo(int32 Body) const;
	FTransform GetTransform(int32 Body) const;
	const FCollisionGeometry& GetGeometry(int32 Body) const;
	TSharedPtr<const FCollisionGeometry> GetSharedGeometry(int32 Body) const;
	/** Sets the one function that is called after a body has been moved or changed, and before it is removed. */
	void SetChangeListener(TFunction<void(int32 Body, bool bRemoved)> Listener);
	/**
	 * Sets the one function that is called with the bounds of each body of certain object types that is added, changed or removed. ObjectTypes
	 * has a bit for each type.
	 */
	void SetAreaListener(uint32 ObjectTypes, TFunction<void(const FBox& Area)> Listener);
	int32 Num() const;
	SIZE_T GetAllocatedSize() const;

	/** Finds the nearest blocking hit. */
	bool LineTraceSingle(FSpatialHit& OutHit, const FVector& Start, const FVector& End, const FSpatialFilter& Filter) const;
	/**
	 * Finds all overlaps up to the first blocking hit, and that hit. A filter by object type finds everything along the way. Sorts
	 * by distance, and returns true if there is a blocking hit.
	 */
	bool LineTraceMulti(TArray<FSpatialHit>& OutHits, const FVector& Start, const FVector& End, const FSpatialFilter& Filter) const;
	bool SweepSingle(FSpatialHit& OutHit, const FCollisionGeometry& Shape, const FVector& Start, const FVector& End, const FQuat& Rotation,
		const FVector& Scale, const FSpatialFilter& Filter) const;
	bool SweepMulti(TArray<FSpatialHit>& OutHits, const FCollisionGeometry& Shape, const FVector& Start, const FVector& End, const FQuat& Rotation,
		const FVector& Scale, const FSpatialFilter& Filter) const;
	/** Finds every body that the shape overlaps, in the order of their ranks. Returns true if one of them blocks. */
	bool OverlapMulti(TArray<FSpatialOverlap>& OutOverlaps, const FCollisionGeometry& Shape, const FTransform& Transform, const FSpatialFilter& Filter) const;
	/** Returns whether the shape overlaps any body. With bBlockingOnly, only blocking bodies count. */
	bool OverlapAny(const FCollisionGeometry& Shape, const FTransform& Transform, const FSpatialFilter& Filter, bool bBlockingOnly) const;

	/** Calls the function for all bodies whose bounds overlap the box, in no particular order. */
	void ForEachBodyIn(const FBox& Box, TFunctionRef<void(int32 Body)> Function) const;

	/** Returns whether a shape overlaps one particular body, whatever its responses are. */
	bool OverlapBody(int32 Body, const FCollisionGeometry& Shape, const FTransform& Transform) const;
	bool LineTraceBody(int32 Body, FSpatialHit& OutHit, const FVector& Start, const FVector& End) const;
	bool SweepBody(int32 Body, FSpatialHit& OutHit, const FCollisionGeometry& Shape, const FVector& Start, const FVector& End, const FQuat& Rotation,
		const FVector& Scale) const;
	/** Returns the distance from a point to the body's surface, or 0 inside. Returns a negative number for planes and height fields, which have no distance. */
	double DistanceToBody(int32 Body, const FVector& Point, FVector& OutClosest) const;

private:
	struct FImpl;
	TUniquePtr<FImpl> Impl;
};

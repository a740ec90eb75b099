#pragma once

#include "CollisionGeometry.h"
#include "Containers/ArrayView.h"
#include "Templates/Function.h"
#include "Templates/UniquePtr.h"

/** How a query meets a body. */
enum class ESpatialResponse : uint8
{
	Ignore,
	Overlap,
	Block,
};

/** Responses to 32 channels, two bits each. */
struct FSpatialResponses
{
	uint64 Bits = 0;

	static FSpatialResponses All(ESpatialResponse Response) { return { 0x5555555555555555ull * (uint64)Response }; }
	ESpatialResponse Get(uint8 Channel) const { return (ESpatialResponse)((Bits >> (Channel * 2)) & 3); }
	void Set(uint8 Channel, ESpatialResponse Response) { Bits = (Bits & ~(3ull << (Channel * 2))) | ((uint64)Response << (Channel * 2)); }
	bool operator==(const FSpatialResponses&) const = default;
};

/** What a body is to others. */
struct FSpatialBodyInfo
{
	uint32 OwnerId = 0; // for ignore lists; 0 for nobody
	uint32 ComponentId = 0;
	int32 Item = INDEX_NONE; // number of the instance within its component
	uint8 ObjectType = 0;
	bool bMovable = false;
	bool bQuery = true; // Traces and overlaps find the body.
	bool bPhysics = true; // Simulated bodies collide with the body.
	FSpatialResponses Responses;
	void* UserData = nullptr;
};

/** What a query asks for. Either a channel with its own responses, or a set of object types. */
struct FSpatialFilter
{
	enum EKind : uint8
	{
		ByChannel,
		ByObjectType
	};

	EKind Kind = ByChannel;
	uint8 Channel = 0;
	bool bIgnoreOverlaps = false; // only blocking bodies
	bool bIgnoreBlocks = false; // only overlapping ones
	bool bFindInitialOverlaps = true; // bodies around the start
	bool bThroughBlocks = false; // a search for many goes on behind the first block
	bool bIgnoreMovable = false;
	bool bIgnoreStatic = false;
	bool bForPhysics = false; // Finds the bodies with physics collision instead of those with query collision.
	uint32 ObjectTypes = 0; // a bit for each
	FSpatialResponses Responses = FSpatialResponses::All(ESpatialResponse::Block);
	TArrayView<const uint32> IgnoredOwners;
	TArrayView<const uint32> IgnoredComponents;
};

struct FSpatialHit
{
	int32 Body = INDEX_NONE;
	uint32 Order = 0; // age of the body: decides between equal distances
	int32 Element = 0; // of the body's geometry
	bool bBlocking = false;
	bool bStartPenetrating = false;
	double Time = 1; // share of the way
	double PenetrationDepth = 0;
	FVector Location; // of the moved shape
	FVector ImpactPoint;
	FVector Normal; // of the touch
	FVector ImpactNormal; // of the surface that was met
};

struct FSpatialOverlap
{
	int32 Body = INDEX_NONE;
	uint32 Order = 0;
	bool bBlocking = false;
};

/**
 * All bodies of one world, and the questions about them. Changes belong to the game thread. While nothing changes, any number
 * of threads may ask at once; every answer depends only on the bodies and the order in which they were added.
 */
class PHYSICSCORE_API FSpatialScene
{
public:
	FSpatialScene();
	~FSpatialScene();
	FSpatialScene(const FSpatialScene&) = delete;
	FSpatialScene& operator=(const FSpatialScene&) = delete;

	/** Returns the body's number, valid until its removal. A transform that is not finite is refused with INDEX_NONE. */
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

	/** The nearest blocking hit. */
	bool LineTraceSingle(FSpatialHit& OutHit, const FVector& Start, const FVector& End, const FSpatialFilter& Filter) const;
	/** Overlaps up to the first block, and the block; by object type everything on the way. Sorted by distance. True with a block. */
	bool LineTraceMulti(TArray<FSpatialHit>& OutHits, const FVector& Start, const FVector& End, const FSpatialFilter& Filter) const;
	bool SweepSingle(FSpatialHit& OutHit, const FCollisionGeometry& Shape, const FVector& Start, const FVector& End, const FQuat& Rotation,
		const FVector& Scale, const FSpatialFilter& Filter) const;
	bool SweepMulti(TArray<FSpatialHit>& OutHits, const FCollisionGeometry& Shape, const FVector& Start, const FVector& End, const FQuat& Rotation,
		const FVector& Scale, const FSpatialFilter& Filter) const;
	/** Everything that the shape meets, oldest body first. True with a blocking one. */
	bool OverlapMulti(TArray<FSpatialOverlap>& OutOverlaps, const FCollisionGeometry& Shape, const FTransform& Transform, const FSpatialFilter& Filter) const;
	/** Only whether there is one; any kind, or only blocking ones. */
	bool OverlapAny(const FCollisionGeometry& Shape, const FTransform& Transform, const FSpatialFilter& Filter, bool bBlockingOnly) const;

	/** Calls the function for all bodies whose bounds meet the box, in no certain order. */
	void ForEachBodyIn(const FBox& Box, TFunctionRef<void(int32 Body)> Function) const;

	/** Whether a shape meets one certain body, whatever its responses are. */
	bool OverlapBody(int32 Body, const FCollisionGeometry& Shape, const FTransform& Transform) const;
	bool LineTraceBody(int32 Body, FSpatialHit& OutHit, const FVector& Start, const FVector& End) const;
	bool SweepBody(int32 Body, FSpatialHit& OutHit, const FCollisionGeometry& Shape, const FVector& Start, const FVector& End, const FQuat& Rotation,
		const FVector& Scale) const;
	/** Distance from a point to the body's surface, zero inside; negative where the body has no simple distance (ground and planes). */
	double DistanceToBody(int32 Body, const FVector& Point, FVector& OutClosest) const;

private:
	struct FImpl;
	TUniquePtr<FImpl> Impl;
};

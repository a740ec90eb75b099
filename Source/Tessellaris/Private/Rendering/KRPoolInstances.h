#pragma once

#include "Rendering/PoolRoot.h"
#include "Templates/UniquePtr.h"
#include "UObject/WeakObjectPtr.h"

class AKRBuildable;
class FPoolInstanceBase;
class UActorComponent;
class UWorld;
struct FHitResult;
struct FKRPoolType;

/**
 * A visual of a building, which a component of its pool draws while it is near enough.
 *
 * The game thread creates it and hands it to the background thread, which changes and deletes it. In between, the game thread only names it in requests,
 * except while the background thread waits for it.
 */
struct FPoolItem
{
	FTransform mTransform;
	TWeakObjectPtr<AKRBuildable> mBuilding; // Only read by the game thread.
	int32 mPool = INDEX_NONE;
	int32 mIndex = INDEX_NONE; // The item's place in the background thread's list.

	bool mIsOn = true;

	/** The squared distance from the view, as a share of the squared range of the pool. The visual is drawn up to 1. */
	float mRelevance = 0.f;

	/** How far the visual reaches around mLocationOverride; for lights, which shine on the ground. */
	float mRadius = 0.f;

	/** What the distance is measured to instead of the item's own location, unless it is zero. */
	FVector mLocationOverride = FVector::ZeroVector;

	/** The component that draws the item; null for items that share an instanced mesh. */
	FPoolInstanceBase* mInstance = nullptr;
};

/**
 * A component of a pool. The background thread decides what it draws and marks what has changed. While it waits, the game thread updates the component.
 */
class FPoolInstanceBase
{
public:
	/** Creates an instance for the pool with its component, which is hidden. Returns null for a type that has no components. */
	static TUniquePtr<FPoolInstanceBase> Create( const FKRPoolType& type, APoolRoot& root );
	virtual ~FPoolInstanceBase() = default;

	/** Shows what the instance draws now, if anything about it has changed or the update is forced. */
	void Update( const FKRPoolType& type, bool isForced );
	void DestroyComponent();

	bool IsFree() const { return !mItem; }
	FPoolItem* GetItem() const { return mItem; }
	void Claim( FPoolItem& item );
	void Release();
	void MarkDirty( uint8 flags ) { mDirtyFlags |= flags; }

	/**
	 * Finds the nearest hit on an actor of one of the classes, closer than inout_distance. A hit on an instance counts as a hit on its building. Returns
	 * false, and leaves the outputs alone, if there is none.
	 */
	static bool ResolveHitResults( const TArray<FHitResult>& hits, const TArray<UClass*>& classes, FVector& out_location, float& inout_distance );

protected:
	virtual void UpdateComponent( const FKRPoolType& type, uint8 flags ) = 0;

	/** Returns the building of the item if it implements IKRPoolDataReaderInterface, otherwise null. */
	UObject* FindDataReader() const;
	/** Looks for a foundation or the landscape along a line. */
	static bool FindGround( const UWorld* world, const FVector& start, const FVector& direction, FVector& out_location, float& inout_distance );

	TWeakObjectPtr<UActorComponent> mComponent;
	FPoolItem* mItem = nullptr;
	uint8 mDirtyFlags = EPoolInstanceFlags::Dirty_Any;
};

/** Draws one item as a static mesh. */
class FPoolMeshComponent : public FPoolInstanceBase
{
protected:
	void UpdateComponent( const FKRPoolType& type, uint8 flags ) override;
};

/** Lights the surroundings of one item. */
class FPoolLightComponent : public FPoolInstanceBase
{
protected:
	void UpdateComponent( const FKRPoolType& type, uint8 flags ) override;
};

/** Draws any number of items as the instances of one mesh. */
class FPoolInstanceComponent : public FPoolInstanceBase
{
public:
	void SetItems( const TArray<FPoolItem*>& items );
	void Remove( FPoolItem& item );

protected:
	void UpdateComponent( const FKRPoolType& type, uint8 flags ) override;

private:
	TArray<FPoolItem*> mItems;
};

#pragma once

#include "Containers/Queue.h"
#include "Engine/TimerHandle.h"
#include "KRSubsystem.h"
#include "Progression/KRSchematic.h"
#include "Save/KRSaveInterface.h"
#include "KRResourceSinkSubsystem.generated.h"

class AKRCharacterPlayer;
class FDebugDisplayInfo;
class UCanvas;
class UDataTable;
class UKRInventoryComponent;

/** The two ladders of levels that sunk items climb. */
UENUM( BlueprintType )
enum class EResourceSinkTrack : uint8
{
	RST_Default,
	RST_Exploration,
	RST_MAX,
};

/** Where a coupon came from, for telemetry. */
UENUM( BlueprintType )
enum class ECouponSource : uint8
{
	CS_None,
	CS_DefaultTrack,
	CS_ExplorationTrack,
};

/** The points that a track got in each of the last minutes, oldest first. */
USTRUCT()
struct TESSELLARIS_API FResourceSinkHistory
{
	GENERATED_BODY()

	UPROPERTY( SaveGame )
	TArray<int32> Values;
};

/** Points on one track. */
USTRUCT()
struct TESSELLARIS_API FResourceSinkValuePair32
{
	GENERATED_BODY()

	UPROPERTY()
	EResourceSinkTrack TrackType = EResourceSinkTrack::RST_Default;

	UPROPERTY()
	int32 Value = 0;
};

DECLARE_MULTICAST_DELEGATE_OneParam( FKROnItemFailedToSink, TSubclassOf<UKRItemDescriptor> );
DECLARE_MULTICAST_DELEGATE_OneParam( FKROnItemsSunk, const TSet<TSubclassOf<UKRItemDescriptor>>& );

/**
 * Turns sunk items into points, gives a coupon for each level that the points reach, and sells schematics for coupons.
 *
 * AddPoints_ThreadSafe is for the workers of the factory tick. It only reads, and hands its results over in queues that the game thread drains once a
 * second. Everything else is for the game thread. Clients know the totals, levels, coupons and history, but not what items are worth.
 */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRResourceSinkSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRResourceSinkSubsystem();

	static AKRResourceSinkSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRResourceSinkSubsystem* Get( const UObject* worldContext );

	void BeginPlay() override;
	void Tick( float dt ) override;
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	// --- Points ---

	/** Queues the points of one item and returns true, after which the caller destroys the item. A refused item must stay where it is. */
	bool AddPoints_ThreadSafe( TSubclassOf<UKRItemDescriptor> itemClass );

	/** Gets what an item is worth. Returns false, and leaves the outputs alone, for an item that no table lists. */
	UFUNCTION( BlueprintPure, Category = "Resource Sink" )
	bool FindResourceSinkPointsForItem( TSubclassOf<UKRItemDescriptor> itemDescriptor, int32& out_numPoints, EResourceSinkTrack& out_itemTrack ) const;
	int32 GetResourceSinkPointsForItem( TSubclassOf<UKRItemDescriptor> itemClass ) const { return mCachedResourceSinkPoints.FindRef( itemClass ).Value; }

	UFUNCTION( BlueprintPure, Category = "Resource Sink" )
	int64 GetNumTotalPoints( EResourceSinkTrack track ) const { return mTotalPoints[ int32( track ) ]; }
	/** Returns the track's level, which is also the number of coupons that it has earned. */
	int32 GetCurrentPointLevel( EResourceSinkTrack track ) const { return mCurrentPointLevels[ int32( track ) ]; }
	UFUNCTION( BlueprintPure, Category = "Resource Sink" )
	TArray<int32> GetGlobalPointHistory( EResourceSinkTrack track ) const { return mGlobalPointHistoryValues[ int32( track ) ].Values; }
	/** Returns the total that completes the level. Past the table, levels go on with its last step; if that is not positive, they cannot be reached. */
	int64 GetRequiredPointsForLevel( EResourceSinkTrack track, int32 level ) const;
	UFUNCTION( BlueprintPure, Category = "Resource Sink" )
	int64 GetNumPointsToNextCoupon( EResourceSinkTrack track ) const;
	/** Returns how far the track has come through its level, from 0 to 1. */
	UFUNCTION( BlueprintPure, Category = "Resource Sink" )
	float GetProgressionTowardsNextCoupon( EResourceSinkTrack track ) const;
	UFUNCTION( BlueprintCallable, Category = "Resource Sink" )
	bool HasTrackGivenCouponSinceLastCheck( EResourceSinkTrack track );

	// --- Coupons ---

	/** Returns the coupons that are earned and not yet printed. */
	UFUNCTION( BlueprintPure, Category = "Resource Sink" )
	int32 GetNumCoupons() const { return mNumResourceSinkCoupons; }
	/** Returns the coupon item; null on clients. */
	UFUNCTION( BlueprintPure, Category = "Resource Sink" )
	TSubclassOf<UKRItemDescriptor> GetCouponClass() const { return mCouponClass; }
	int32 GetNumTotalCouponsFromSource( ECouponSource source ) const;
	/** Server only. */
	UFUNCTION( BlueprintCallable, Category = "Resource Sink" )
	void AddResourceSinkCoupons( int32 numCoupons, bool sendTelemetryData, ECouponSource couponSource );
	/** Takes at most this many coupons and returns how many it took. A negative number counts as 0. Server only. */
	int32 RemoveResourceSinkCoupons( int32 numCoupons );

	// --- The shop, in KRResourceSinkSubsystem_Shop.cpp ---

	/** Returns the price in coupons. Costs in other items are ignored with a warning. */
	UFUNCTION( BlueprintPure, Category = "Resource Sink" )
	int32 GetCostOfSchematics( const TArray<TSubclassOf<UKRSchematic>>& schematics ) const;
	UFUNCTION( BlueprintPure, Category = "Resource Sink" )
	bool CanAffordResourceSinkSchematics( UKRInventoryComponent* playerInventory, const TArray<TSubclassOf<UKRSchematic>>& schematics ) const;
	/** Takes the coupons from a player's inventory and grants all the schematics, or returns false and changes nothing. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Resource Sink" )
	bool PurchaseResourceSinkSchematics( UKRInventoryComponent* playerInventory, const TArray<TSubclassOf<UKRSchematic>>& schematics );

	/** Broadcast when an item class is refused for the first time in this world. */
	FKROnItemFailedToSink mOnItemFailedToSinkDelegate;
	/** Broadcast with the item classes that were sunk since the last tick. */
	FKROnItemsSunk mOnItemsSunkDelegate;

private:
	static constexpr int32 NumTracks = int32( EResourceSinkTrack::RST_MAX );
	static constexpr EResourceSinkTrack AllTracks[ NumTracks ] = { EResourceSinkTrack::RST_Default, EResourceSinkTrack::RST_Exploration };

	void SetupRewardLevelData( EResourceSinkTrack track, const UDataTable* table );
	void SetupPointData( EResourceSinkTrack track, const UDataTable* table );
	/** Moves the total into the range of the track's level, so that a save keeps its level when the tables have changed. */
	void ClampTotalToLevel( EResourceSinkTrack track );
	void InitCouponClass();

	void HandleQueuedPoints();
	void HandleQueuedItemClasses();
	void HandleQueuedFailedItems();
	void CalculateLevel();
	void CalculateAccumulatedPointsPastInterval();

	UFUNCTION()
	void TriggerCyberCoupon();
	UFUNCTION()
	void TriggerCustomReward( TSubclassOf<UKRItemDescriptor> item );
	/** Returns false if there is no schematic manager or the class is no schematic. */
	bool GrantReward( TSubclassOf<UKRSchematic> schematic );
	/** Sends the gameplay events and the telemetry of one purchase. */
	void ReportPurchase( TSubclassOf<UKRSchematic> schematic, const AKRCharacterPlayer& buyer ) const;

	UPROPERTY( Transient )
	TSubclassOf<UKRItemDescriptor> mCouponClass;

	UPROPERTY( SaveGame, Replicated )
	TArray<int64> mTotalPoints;

	/** The total of a save that has only one track. */
	UPROPERTY( SaveGame )
	int64 mTotalResourceSinkPoints = 0;

	/** The points since the last history entry. */
	int32 mAccumulatedPointsThisInterval[ NumTracks ] = {};

	TQueue<FResourceSinkValuePair32, EQueueMode::Mpsc> mQueuedPoints;
	TQueue<TSubclassOf<UKRItemDescriptor>, EQueueMode::Mpsc> mQueuedFailedItems;
	TQueue<TSubclassOf<UKRItemDescriptor>, EQueueMode::Mpsc> mQueuedItemClasses;

	/** The levels as HasTrackGivenCouponSinceLastCheck last saw them. */
	TArray<int32> mLastSeenPointLevel;
	int32 mNumHistoryPoints = 0;

	UPROPERTY( SaveGame, Replicated )
	TArray<int32> mCurrentPointLevels;

	/** The level of a save that has only one track. */
	UPROPERTY( SaveGame )
	int32 mCurrentPointLevel = 0;

	UPROPERTY( SaveGame, Replicated )
	int32 mNumResourceSinkCoupons = 0;

	UPROPERTY( SaveGame, Replicated )
	TArray<FResourceSinkHistory> mGlobalPointHistoryValues;

	/** The history of a save that has only one track. */
	UPROPERTY( SaveGame )
	TArray<int32> mGlobalPointHistory;

	FTimerHandle mAccumulatedPointsTimerHandle;

	UPROPERTY( Transient )
	TMap<TSubclassOf<UKRItemDescriptor>, FResourceSinkValuePair32> mCachedResourceSinkPoints;

	/** For each track, the totals that complete the levels of its table. */
	TArray<int64> mRequiredPointsPerLevel[ NumTracks ];
	int64 mPointsPerLevelPastTable[ NumTracks ] = {};

	UPROPERTY( SaveGame )
	TArray<TSubclassOf<UKRItemDescriptor>> mItemsFailedToSink;

	UPROPERTY( SaveGame )
	bool mIsCouponEverSunk = false;

	UPROPERTY( Transient )
	TSet<TSubclassOf<UKRItemDescriptor>> mNotYetSunkenItemsWithCustomReward;

	UPROPERTY( SaveGame )
	TSet<TSubclassOf<UKRItemDescriptor>> mSunkenItemsWithCustomReward;
};

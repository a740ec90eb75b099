#pragma once

#include "Engine/DataAsset.h"
#include "GameplayTagContainer.h"
#include "Inventory/ItemAmount.h"
#include "KRGamePhase.generated.h"

/** The fixed phases that older saves and dependencies name. EGP_NA stands for no phase. */
UENUM( BlueprintType )
enum class EGamePhase : uint8
{
	EGP_EarlyGame,
	EGP_MidGame,
	EGP_LateGame,
	EGP_EndGame,
	EGP_FoodCourt,
	EGP_Victory,
	EGP_NA,
};

/** One phase of the game: it opens a range of tech tiers, and is reached by delivering its costs. Phases are ordered by last tier, then by priority. */
UCLASS( BlueprintType )
class TESSELLARIS_API UKRGamePhase : public UPrimaryDataAsset
{
	GENERATED_BODY()

public:
	/** Loads every phase asset and returns them in order. */
	UFUNCTION( BlueprintCallable, Category = "Game Phase" )
	static TArray<UKRGamePhase*> GetAllGamePhaseAssetsSorted();

	bool operator<( const UKRGamePhase& other ) const
	{
		return mLastTierOfPhase != other.mLastTierOfPhase ? mLastTierOfPhase < other.mLastTierOfPhase : mPriority < other.mPriority;
	}
	bool operator>( const UKRGamePhase& other ) const { return other < *this; }
	bool operator<=( const UKRGamePhase& other ) const { return !( other < *this ); }
	bool operator>=( const UKRGamePhase& other ) const { return !( *this < other ); }
	bool operator==( const UKRGamePhase& other ) const
	{
		return mLastTierOfPhase == other.mLastTierOfPhase && FMath::IsNearlyEqual( mPriority, other.mPriority );
	}

	// These return false if either phase is null.
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	static bool Less_GamePhaseGamePhase( const UKRGamePhase* a, const UKRGamePhase* b ) { return a && b && *a < *b; }
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	static bool LessEqual_GamePhaseGamePhase( const UKRGamePhase* a, const UKRGamePhase* b ) { return a && b && *a <= *b; }
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	static bool Greater_GamePhaseGamePhase( const UKRGamePhase* a, const UKRGamePhase* b ) { return a && b && *a > *b; }
	UFUNCTION( BlueprintPure, Category = "Game Phase" )
	static bool GreaterEqual_GamePhaseGamePhase( const UKRGamePhase* a, const UKRGamePhase* b ) { return a && b && *a >= *b; }

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Game Phase" )
	FText mDisplayName;

	/** The highest tech tier that is open in this phase. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Game Phase" )
	int32 mLastTierOfPhase = 0;

	/** Orders phases that have the same last tier. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Game Phase" )
	float mPriority = 0.f;

	/** The items that lead from the previous phase to this one. */
	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Game Phase" )
	TArray<FItemAmount> mCosts;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Game Phase" )
	EGamePhase mGamePhase = EGamePhase::EGP_EarlyGame;

	UPROPERTY( EditDefaultsOnly, BlueprintReadOnly, Category = "Game Phase" )
	FGameplayTag mPhaseTag;
};

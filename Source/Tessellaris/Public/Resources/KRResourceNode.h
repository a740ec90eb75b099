#pragma once

#include "Resources/KRResourceNodeBase.h"
#include "Resources/KRResourceSettings.h"
#include "KRResourceNode.generated.h"

class AKRCharacterPlayer;

/** The player's inventory has no room for what one strike would give. */
UCLASS()
class TESSELLARIS_API UKRUseState_NodeFullInventory : public UKRUseState
{
	GENERATED_BODY()
};

/** The word by which players know a purity. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FPurityTextPair
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Resource" )
	FText Text;

	UPROPERTY( EditAnywhere, Category = "Resource" )
	EResourcePurity Purity = EResourcePurity::RP_Inpure;
};

/** A node with a purity, which decides how fast it yields, and an amount, which is usually infinite. */
UCLASS()
class TESSELLARIS_API AKRResourceNode : public AKRResourceNodeBase
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// IKRUseableInterface
	void UpdateUseState_Implementation(
		AKRCharacterPlayer* byCharacter, const FVector& atLocation, UPrimitiveComponent* componentHit, FUseState& out_useState ) override;
	/** These two start and stop the miner of the player at this machine. */
	void OnUse_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	void OnUseStop_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	/** Looking away ends the use, and with it the mining. */
	void StopIsLookedAt_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) override;
	FText GetLookAtDecription_Implementation( AKRCharacterPlayer* byCharacter, const FUseState& state ) const override;

	// IKRExtractableResourceInterface
	bool HasAnyResources() const override { return mAmount == EResourceAmount::RA_Infinite || mResourcesLeft > 0; }
	/** May run on a worker. It needs no lock, because only one extractor occupies a node. */
	int32 ExtractResource( int32 amount ) override;
	/** Returns the factor on an extractor's cycle time; the purer the node, the smaller it is. */
	float GetExtractionSpeedMultiplier() const override;
	bool CanPlaceResourceExtractor() const override { return mCanPlaceResourceExtractor; }

	/** Sets what the node holds. A change of the amount class draws a new count. */
	void InitResource( TSubclassOf<UKRResourceDescriptor> resourceClass, EResourceAmount amount, EResourcePurity purity );
	UFUNCTION( BlueprintPure, Category = "Resource" )
	EResourcePurity GetResoucePurity() const { return mPurity; }
	/** Returns the word for the purity, or the name of its enumerator if mPurityTextArray has none. */
	UFUNCTION( BlueprintPure, Category = "Resource" )
	FText GetResoucePurityText() const;
	/** Returns the count that is left, or the word for an infinite amount. */
	UFUNCTION( BlueprintPure, Category = "Resource" )
	FText GetResoucesLeftText() const;
	EResourceAmount GetResourceAmount() const { return mAmount; }
	/** Returns the range of counts of an amount class, and a random count in it. Both give -1 for the infinite amount. */
	static FInt32Interval GetResourceAmount( EResourceAmount amount );
	static int32 GetRandomResourceAmount( EResourceAmount amount );
	int32 GetExtractMultiplier() const { return mExtractMultiplier; }
	bool CanPlacePortableMiner() const { return mCanPlacePortableMiner; }

	/** Returns the items that one strike by hand gives. */
	int32 GetNumResourcesPerExtract() const { return FMath::TruncToInt( 1.f / GetExtractionSpeedMultiplier() + 1.f ) * mExtractMultiplier; }
	/** Mines by hand. Leaves the node untouched if the player has no room for all that it would give. Server only. */
	virtual void ExtractResourceAndGiveToPlayer( AKRCharacterPlayer* player, int32 amount );

protected:
	/** Returns a random count of the range, both ends included; its minimum if the maximum is smaller. */
	static int32 DrawCount( const FInt32Interval& range ) { return FMath::RandRange( range.Min, FMath::Max( range.Min, range.Max ) ); }
	static bool IsRadioactive( TSubclassOf<UKRResourceDescriptor> resourceClass );

	/** Makes a radioactive node radiate, the purer the more. */
	virtual void InitRadioactivity();
	/** Removes the emitter once the node has run dry. */
	virtual void UpdateRadioactivity();

	UPROPERTY( EditAnywhere, Category = "Resource" )
	EResourcePurity mPurity = EResourcePurity::RP_Normal;

	UPROPERTY( EditAnywhere, Category = "Resource" )
	EResourceAmount mAmount = EResourceAmount::RA_Infinite;

	/** Has no meaning while the amount is infinite. */
	UPROPERTY( EditAnywhere, SaveGame, Replicated, Category = "Resource" )
	int32 mResourcesLeft = 0;

	UPROPERTY( EditAnywhere, Category = "Resource" )
	bool mCanPlaceResourceExtractor = true;

	/** Multiplies the yield of mining by hand. */
	UPROPERTY( EditAnywhere, Category = "Resource" )
	int32 mExtractMultiplier = 1;

	UPROPERTY( EditAnywhere, Category = "Resource" )
	TArray<FPurityTextPair> mPurityTextArray;

	/** BeginPlay sets this for a solid resource and clears it for any other. */
	bool mCanPlacePortableMiner = true;

private:
	/** Returns how much of the amount the node can give. */
	int32 GetAvailable( int32 amount ) const
	{
		return FMath::Max( mAmount == EResourceAmount::RA_Infinite ? amount : FMath::Min( amount, mResourcesLeft ), 0 );
	}
	FText GetLookAtPattern( const AKRCharacterPlayer* byCharacter, const FUseState& state ) const;
	/** Follows an extraction on the game thread. It flushes dormancy once in a frame at most. */
	void OnResourceExtracted();

	uint64 mLastDormancyFlushFrame = ~uint64( 0 );
};

#pragma once

#include "Resources/KRResourceNodeBase.h"
#include "Resources/KRResourceSettings.h"
#include "KRResourceNode.generated.h"

class AKRCharacterPlayer;

/** A node with a purity, which decides how fast it yields, and an amount, which is usually infinite. */
UCLASS()
class TESSELLARIS_API AKRResourceNode : public AKRResourceNodeBase
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	bool HasAnyResources() const override { return mAmount == EResourceAmount::RA_Infinite || mResourcesLeft > 0; }
	/** May run on a worker. It needs no lock, because only one extractor occupies a node. */
	int32 ExtractResource( int32 amount ) override;
	/** Returns the factor on an extractor's cycle time; the purer the node, the smaller it is. */
	float GetExtractionSpeedMultiplier() const override;
	bool CanPlaceResourceExtractor() const override { return mCanPlaceResourceExtractor; }

	/** Sets what the node holds. A change of the amount class draws a new count. */
	void InitResource( TSubclassOf<UKRResourceDescriptor> resourceClass, EResourceAmount amount, EResourcePurity purity );
	EResourcePurity GetResoucePurity() const { return mPurity; }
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

	bool mCanPlacePortableMiner = true;

private:
	/** Returns how much of the amount the node can give. */
	int32 GetAvailable( int32 amount ) const
	{
		return FMath::Max( mAmount == EResourceAmount::RA_Infinite ? amount : FMath::Min( amount, mResourcesLeft ), 0 );
	}
	bool IsRadioactive() const { return mResourceClass && UKRItemDescriptor::GetRadioactiveDecay( mResourceClass ) > 0.0001f; }
	void OnResourceExtracted();

	uint64 mLastDormancyFlushFrame = ~uint64( 0 );
};

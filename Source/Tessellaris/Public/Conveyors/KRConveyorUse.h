#pragma once

#include "Character/KRUseState.h"
#include "Conveyors/KRConveyorBeltItem.h"
#include "KRRemoteCallObject.h"
#include "KRConveyorUse.generated.h"

class AKRBuildableConveyorBase;

/** The player looks at a conveyor, but at none of its items. */
UCLASS()
class TESSELLARIS_API UKRUseState_ConveyorBeltEmpty : public UKRUseState
{
	GENERATED_BODY()
};

/** The player looks at an item on a conveyor, and can pick it up. */
UCLASS()
class TESSELLARIS_API UKRUseState_ConveyorBeltValid : public UKRUseState
{
	GENERATED_BODY()

public:
	UKRUseState_ConveyorBeltValid()
	{
		mIsUsableState = true;
		mWantAdditonalData = true;
	}

	/** A copy of the item, with its offset on the chain. */
	UPROPERTY()
	FConveyorBeltItem mItem;

	/** The item's slot in the chain. */
	int32 mItemIndex = INDEX_NONE;
};

/** The player looks at an item on a conveyor, and has no room for it. */
UCLASS()
class TESSELLARIS_API UKRUseState_ConveyorBeltFullInventory : public UKRUseState
{
	GENERATED_BODY()

public:
	UKRUseState_ConveyorBeltFullInventory() { mWantAdditonalData = true; }

	UPROPERTY()
	FConveyorBeltItem mItem;
};

/** Carries a player's request to pick an item off a conveyor. */
UCLASS()
class TESSELLARIS_API UKRConveyorRemoteCallObject : public UKRRemoteCallObject
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	/**
	 * Asks for the item that the client saw at a chain offset. desiredItemClassIdx is an index into the chain subsystem's item table.
	 * The server ignores a request that makes no sense, or that names another player's character.
	 */
	UFUNCTION( Server, Reliable )
	void Server_OnUse( AKRBuildableConveyorBase* target, AKRCharacterPlayer* byCharacter, float itemOffset, uint16 desiredItemClassIdx );

private:
	/** An object needs a replicated property to take part in replication at all. */
	UPROPERTY( Replicated )
	bool mForceNetField_UKRConveyorRemoteCallObject = false;
};

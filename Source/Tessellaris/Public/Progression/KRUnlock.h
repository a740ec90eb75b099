#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRUnlock.generated.h"

class AKRUnlockSubsystem;

/**
 * One reward of a schematic or a message. Each list of rewards holds its own instances. Unlocks run on the server.
 *
 * Unlock runs once, when the reward is granted. Apply runs then too, and again at every load, so whatever it changes must either tolerate being
 * repeated or not be saved.
 */
UCLASS( Abstract, Blueprintable, EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRUnlock : public UObject
{
	GENERATED_BODY()

public:
	/** Returns null: an unlock belongs to content, and reaches a world only through the subsystem that it is given. */
	UWorld* GetWorld() const override { return nullptr; }

	/** Returns whether buying the same schematic again may grant this reward again. */
	UFUNCTION( BlueprintNativeEvent, BlueprintPure, Category = "Unlocks" )
	bool IsRepeatPurchasesAllowed() const;

	/** Grants the reward: does what Apply does, and what only a new reward does. */
	virtual void Unlock( AKRUnlockSubsystem* unlockSubsystem );
	/** Establishes the lasting effect. */
	virtual void Apply( AKRUnlockSubsystem* unlockSubsystem );

protected:
	/** Changes the world. The default Apply calls it after OnApply, unless it was given no subsystem. */
	virtual void ApplyEffect( AKRUnlockSubsystem& unlocks ) {}

	UFUNCTION( BlueprintImplementableEvent )
	void OnUnlock( AKRUnlockSubsystem* unlockSubsystem );
	UFUNCTION( BlueprintImplementableEvent )
	void OnApply( AKRUnlockSubsystem* unlockSubsystem );
};

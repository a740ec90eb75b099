#pragma once

#include "UObject/Object.h"
#include "KRActionTest.generated.h"

class AController;
class APawn;
class UKRAction;

/** A condition on a pawn, such as one that ends its action. Content overrides ExecuteCheck; the check of this class is always true. */
UCLASS( Blueprintable, EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRActionTest : public UObject
{
	GENERATED_BODY()

public:
	UWorld* GetWorld() const override;

	/** The owner action is null for a test that belongs to no action. */
	virtual void Initialize( APawn* pawn, AController* controller, UKRAction* ownerAction );
	UFUNCTION( BlueprintImplementableEvent, Category = "Test" )
	void Initialize_Blueprint( APawn* pawn, AController* controller, UKRAction* ownerAction );

	/** Returns the result of ExecuteCheck, inverted if mInvertCondition is set. */
	UFUNCTION( BlueprintCallable, Category = "Test" )
	bool ExecuteTest() const { return ExecuteCheck() != mInvertCondition; }
	UFUNCTION( BlueprintNativeEvent, Category = "Test" )
	bool ExecuteCheck() const;

	UFUNCTION( BlueprintPure, Category = "Test" )
	APawn* GetPawn() const { return mPawn; }
	UFUNCTION( BlueprintPure, Category = "Test" )
	AController* GetController() const { return mController; }
	UFUNCTION( BlueprintPure, Category = "Test" )
	UKRAction* GetAction() const { return mOwnerAction; }

protected:
	UPROPERTY( EditAnywhere, Category = "Test" )
	bool mInvertCondition = false;

	UPROPERTY( Transient )
	TObjectPtr<APawn> mPawn;

	UPROPERTY( Transient )
	TObjectPtr<AController> mController;

	UPROPERTY( Transient )
	TObjectPtr<UKRAction> mOwnerAction;
};

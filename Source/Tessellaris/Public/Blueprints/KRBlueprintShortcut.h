#pragma once

#include "Player/KRHotbarShortcut.h"
#include "KRBlueprintShortcut.generated.h"

/** A hotbar shortcut that selects a factory blueprint by its name. */
UCLASS()
class TESSELLARIS_API UKRBlueprintShortcut : public UKRHotbarShortcut
{
	GENERATED_BODY()

public:
	// TODO(Blueprints): executing the shortcut, its validity, active state, image and description.
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool IsSame_Implementation( UKRHotbarShortcut* other ) const override;

	UFUNCTION( BlueprintPure, Category = "Shortcut" )
	FString GetBlueprintName() const { return mBlueprintName; }
	/** Changes what the shortcut binds. Server only. */
	void SetBlueprintName( const FString& blueprintName, bool silent );

private:
	UFUNCTION()
	void OnRep_BlueprintName() { NotifyShortcutChanged(); }

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_BlueprintName )
	FString mBlueprintName;
};

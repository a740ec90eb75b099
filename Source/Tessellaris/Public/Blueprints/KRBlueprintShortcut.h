#pragma once

#include "Player/KRHotbarShortcut.h"
#include "KRBlueprintShortcut.generated.h"

class UKRBlueprintDescriptor;

/** A hotbar shortcut that selects a factory blueprint by its name. */
UCLASS()
class TESSELLARIS_API UKRBlueprintShortcut : public UKRHotbarShortcut
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;

	void Execute_Implementation( AKRPlayerController* playerController ) override;
	/** Returns whether this machine knows the blueprint. */
	bool IsValidShortcut_Implementation( AKRPlayerController* playerController ) const override;
	bool IsActive_Implementation( AKRPlayerController* playerController ) const override;
	UTexture2D* GetDisplayImage_Implementation() const override;
	bool IsSame_Implementation( UKRHotbarShortcut* other ) const override;
	FString DescribeShortcut_Implementation() const override;

	UFUNCTION( BlueprintPure, Category = "Shortcut" )
	FString GetBlueprintName() const { return mBlueprintName; }
	/** Changes what the shortcut binds. Server only. */
	UFUNCTION( BlueprintCallable, Category = "Shortcut" )
	void SetBlueprintName( const FString& blueprintName, bool silent );
	/** Returns the blueprint, or null while this machine does not know it. */
	UFUNCTION( BlueprintPure, Category = "Shortcut" )
	UKRBlueprintDescriptor* GetBlueprintDescriptor() const { return mBlueprintDescriptor; }

protected:
	void DestroyShortcut_Implementation() override;
	void OnClientSubsystemsValid() override;

private:
	/** Looks the blueprint up by its name. */
	void UpdateBlueprintDescriptor();
	UFUNCTION()
	void OnBlueprintDescriptorUpdated( UKRBlueprintDescriptor* descriptor );
	UFUNCTION()
	void OnRep_BlueprintName() { UpdateBlueprintDescriptor(); }

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_BlueprintName )
	FString mBlueprintName;

	UPROPERTY( Transient )
	TObjectPtr<UKRBlueprintDescriptor> mBlueprintDescriptor;
};

#pragma once

#include "Engine/LocalPlayer.h"
#include "UObject/SoftObjectPtr.h"
#include "KRLocalPlayer.generated.h"

class UEnhancedInputUserSettings;
class UKRInputMappingContext;

/** A player at this machine. */
UCLASS()
class TESSELLARIS_API UKRLocalPlayer : public ULocalPlayer
{
	GENERATED_BODY()

public:
	/** On a client, a command that nothing else has handled goes to the player's cheat manager. */
	bool Exec( UWorld* inWorld, const TCHAR* cmd, FOutputDevice& ar ) override;

	/** Records the player's logged-in account as the last one used. Only store builds have accounts. */
	void RefreshRecentRegisteredSocialAccountID();

	/** Registers the contexts that the player may rebind. */
	void PopulateEnhancedInputUserSettingsWithContexts( UEnhancedInputUserSettings* settings );
	/** Appends the contexts whose parent is this one. */
	void PopulateChildMappingContexts( UKRInputMappingContext* parent, TArray<UKRInputMappingContext*>& out_children );

private:
	/** Filled on first use, like the map from each parent context to its children. */
	UPROPERTY()
	TArray<TObjectPtr<UKRInputMappingContext>> mAllRebindableMappingContexts;

	TMultiMap<TSoftObjectPtr<UKRInputMappingContext>, TSoftObjectPtr<UKRInputMappingContext>> mChildMappingContexts;
	bool mHasFoundChildMappingContexts = false;
};

#pragma once

#include "Player/KRHotbarShortcut.h"
#include "Templates/SubclassOf.h"
#include "KREmoteShortcut.generated.h"

class UKREmote;

/** A hotbar shortcut that plays an emote. */
UCLASS()
class TESSELLARIS_API UKREmoteShortcut : public UKRHotbarShortcut
{
	GENERATED_BODY()

public:
	// TODO(Player): executing the shortcut, its validity, active state and image.
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	bool IsSame_Implementation( UKRHotbarShortcut* other ) const override;
	FString DescribeShortcut_Implementation() const override;

	UFUNCTION( BlueprintPure, Category = "Shortcut" )
	TSubclassOf<UKREmote> GetEmote() const { return mEmoteToActivate; }
	/** Changes what the shortcut binds. Server only. */
	void SetEmote( TSubclassOf<UKREmote> emote, bool silent );

private:
	UFUNCTION()
	void OnRep_Emote() { NotifyShortcutChanged(); }

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Emote )
	TSubclassOf<UKREmote> mEmoteToActivate;
};

/*
 * Binds an emote class to a hotbar slot. The server sets the class, which is saved and replicated,
 * and GetBoundClass hands it to the base class in untyped form.
 */
#pragma once

#include "Player/KRClassShortcut.h"
#include "KREmoteShortcut.generated.h"

class UKREmote;

/** A hotbar shortcut that plays an emote. */
UCLASS()
class TESSELLARIS_API UKREmoteShortcut : public UKRClassShortcut
{
	GENERATED_BODY()

public:
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Execute_Implementation( AKRPlayerController* playerController ) override;
	bool IsValidShortcut_Implementation( AKRPlayerController* playerController ) const override;
	UTexture2D* GetDisplayImage_Implementation() const override;

	UFUNCTION( BlueprintPure, Category = "Shortcut" )
	TSubclassOf<UKREmote> GetEmote() const { return mEmoteToActivate; }
	/** Changes what the shortcut binds. Server only. */
	void SetEmote( TSubclassOf<UKREmote> emote, bool silent );

protected:
	UClass* GetBoundClass() const override;
	const TCHAR* GetKindName() const override { return TEXT( "Emote" ); }

private:
	/* Runs on clients when a new value arrives. The engine does not call C++ rep notifies on the
	   server, so a change made there has to reach the hotbar from the setter. */
	UFUNCTION()
	void OnRep_Emote() { NotifyShortcutChanged(); }

	UPROPERTY( SaveGame, ReplicatedUsing=OnRep_Emote )
	TSubclassOf<UKREmote> mEmoteToActivate;
};

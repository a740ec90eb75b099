/*
 * A hotbar shortcut that holds a replicated emote class and plays that emote on the player's
 * character, provided the character is alive.
 */
#include "Player/KREmoteShortcut.h"

#include "Character/KRCharacterPlayer.h"
#include "Net/UnrealNetwork.h"
#include "Player/KREmote.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KREmoteShortcut )

void UKREmoteShortcut::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( UKREmoteShortcut, mEmoteToActivate );
}

void UKREmoteShortcut::SetEmote( TSubclassOf<UKREmote> emote, bool silent )
{
	// Stored before the notification, since the hotbar and the listeners may read the new value
	// while they are being told.
	mEmoteToActivate = emote;
	NotifyValueSet( silent );
}

UClass* UKREmoteShortcut::GetBoundClass() const { return mEmoteToActivate; }

void UKREmoteShortcut::Execute_Implementation( AKRPlayerController* playerController )
{
	if( AKRCharacterPlayer* const Character = GetValidPlayerCharacter( playerController ) )
	{
		Character->PlayEmote( mEmoteToActivate );
	}
}

bool UKREmoteShortcut::IsValidShortcut_Implementation( AKRPlayerController* playerController ) const { return IsValid( GetBoundClass() ); }

// Without an emote, GetEmoteIcon returns null and the shortcut has no image.
UTexture2D* UKREmoteShortcut::GetDisplayImage_Implementation() const { return UKREmote::GetEmoteIcon( mEmoteToActivate ); }

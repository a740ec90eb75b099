#include "Player/KREmoteShortcut.h"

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
	mEmoteToActivate = emote;
	NotifyValueSet( silent );
}

bool UKREmoteShortcut::IsSame_Implementation( UKRHotbarShortcut* other ) const
{
	return Super::IsSame_Implementation( other ) && CastChecked<UKREmoteShortcut>( other )->mEmoteToActivate == mEmoteToActivate;
}

FString UKREmoteShortcut::DescribeShortcut_Implementation() const
{
	return FString::Printf( TEXT( "Emote '%s'" ), *GetPathNameSafe( mEmoteToActivate.Get() ) );
}

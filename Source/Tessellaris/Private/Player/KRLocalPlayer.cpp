#include "Player/KRLocalPlayer.h"

#include "KRLogCategories.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRLocalPlayer)

void UKRLocalPlayer::RefreshRecentRegisteredSocialAccountID() { UE_LOG( LogGame, Verbose, TEXT( "No account is noted: this build belongs to no store" ) ); }

#include "UI/KRPlayerNameTagWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRPlayerNameTagWidget )

void UKRPlayerNameTagWidget::UpdatePlayerData_Implementation( const FString& name, FLinearColor color, bool isOnline, bool isCheckmarked )
{
	mPlayerName = name;
	mPlayerColor = color;
	mIsOnline = isOnline;
	mIsCheckmarked = isCheckmarked;
}

#include "UI/KRGameUI.h"

#include "Player/KRPlayerState.h"
#include "UI/KRInteractWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(KRGameUI)

void UKRGameUI::AddInteractWidget( UKRInteractWidget* widgetToAdd )
{
	if( widgetToAdd )
	{
		mInteractWidgetStack.Add( widgetToAdd );
	}
}

void UKRGameUI::RemoveInteractWidget( UKRInteractWidget* widgetToRemove ) { mInteractWidgetStack.Remove( widgetToRemove ); }

UKRInteractWidget* UKRGameUI::GetInteractWidgetOfClass( TSubclassOf<UKRInteractWidget> interactWidgetClass ) const
{
	for( UKRInteractWidget* const Widget : mInteractWidgetStack )
	{
		if( Widget && interactWidgetClass && Widget->IsA( interactWidgetClass ) )
		{
			return Widget;
		}
	}
	return nullptr;
}

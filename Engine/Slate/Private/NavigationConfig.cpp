#include "Framework/Application/NavigationConfig.h"

#include "Input/Events.h"

EUINavigationAction FNavigationConfig::GetNavigationActionFromKey(const FKeyEvent& InKeyEvent) const
{
	const FKey Key = InKeyEvent.GetKey();
	if (Key == EKeys::Enter || Key == EKeys::SpaceBar || Key == EKeys::Virtual_Accept)
	{
		return EUINavigationAction::Accept;
	}
	return Key == EKeys::Escape || Key == EKeys::Virtual_Back ? EUINavigationAction::Back : EUINavigationAction::Invalid;
}

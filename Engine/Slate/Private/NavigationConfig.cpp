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

EUINavigation FNavigationConfig::GetNavigationDirectionFromKey(const FKeyEvent& InKeyEvent) const
{
	const FKey Key = InKeyEvent.GetKey();
	if (bTabNavigation && Key == EKeys::Tab && !InKeyEvent.GetModifierKeys().IsControlDown() && !InKeyEvent.GetModifierKeys().IsAltDown())
	{
		return InKeyEvent.GetModifierKeys().IsShiftDown() ? EUINavigation::Previous : EUINavigation::Next;
	}
	const struct
	{
		FKey ArrowKey, PadKey;
		EUINavigation Direction;
	} Directions[] = {
		{ EKeys::Left, EKeys::Gamepad_DPad_Left, EUINavigation::Left },
		{ EKeys::Right, EKeys::Gamepad_DPad_Right, EUINavigation::Right },
		{ EKeys::Up, EKeys::Gamepad_DPad_Up, EUINavigation::Up },
		{ EKeys::Down, EKeys::Gamepad_DPad_Down, EUINavigation::Down },
	};
	for (const auto& Each : Directions)
	{
		if (bKeyNavigation && (Key == Each.ArrowKey || Key == Each.PadKey))
		{
			return Each.Direction;
		}
	}
	return EUINavigation::Invalid;
}

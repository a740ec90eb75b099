#include "Framework/Application/SlateApplication.h"

TSharedPtr<FSlateApplication> FSlateApplication::CurrentApplication;

void FSlateApplication::Create() { CurrentApplication = MakeShared<FSlateApplication>(); }

void FSlateApplication::Shutdown() { CurrentApplication.Reset(); }

void FSlateApplication::SetLastInputDeviceType(EInputDeviceType InType)
{
	if (LastInputDeviceType != InType)
	{
		LastInputDeviceType = InType;
		LastInputDeviceTypeChanged.Broadcast(InType);
	}
}

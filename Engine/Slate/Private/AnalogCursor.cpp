#include "Framework/Application/AnalogCursor.h"

void FAnalogCursor::Tick(const float DeltaTime, FSlateApplication& SlateApp, TSharedRef<ICursor> Cursor)
{
	if (Stick.Size() < DeadZone)
	{
		return;
	}
	const FVector2D Target = Cursor->GetPosition() + Remainder + FVector2D(Stick.X, -Stick.Y) * MaxSpeed * DeltaTime;
	Cursor->SetPosition(FMath::FloorToInt32(Target.X), FMath::FloorToInt32(Target.Y));
	Remainder = Target - Cursor->GetPosition();
}

bool FAnalogCursor::HandleAnalogInputEvent(FSlateApplication& SlateApp, const FAnalogInputEvent& InAnalogInputEvent)
{
	if (InAnalogInputEvent.GetKey() == EKeys::Gamepad_LeftX)
	{
		Stick.X = InAnalogInputEvent.GetAnalogValue();
		return true;
	}
	if (InAnalogInputEvent.GetKey() == EKeys::Gamepad_LeftY)
	{
		Stick.Y = InAnalogInputEvent.GetAnalogValue();
		return true;
	}
	return false;
}

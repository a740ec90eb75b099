#pragma once

#include "Input/Events.h"

class FSlateApplication;
class ICursor;

/** Receives input events before any widget does. A handler returns true to consume the event. */
class IInputProcessor
{
public:
	virtual ~IInputProcessor() = default;

	virtual void Tick(const float DeltaTime, FSlateApplication& SlateApp, TSharedRef<ICursor> Cursor) = 0;
	virtual bool HandleKeyDownEvent(FSlateApplication& SlateApp, const FKeyEvent& InKeyEvent) { return false; }
	virtual bool HandleKeyUpEvent(FSlateApplication& SlateApp, const FKeyEvent& InKeyEvent) { return false; }
	virtual bool HandleAnalogInputEvent(FSlateApplication& SlateApp, const FAnalogInputEvent& InAnalogInputEvent) { return false; }
	virtual bool HandleMouseButtonDownEvent(FSlateApplication& SlateApp, const FPointerEvent& MouseEvent) { return false; }
	virtual bool HandleMouseButtonUpEvent(FSlateApplication& SlateApp, const FPointerEvent& MouseEvent) { return false; }
	virtual const TCHAR* GetDebugName() const { return TEXT(""); }
};

/** The mouse pointer of the platform. A shell: it only keeps its position. */
class ICursor
{
public:
	virtual ~ICursor() = default;

	virtual FVector2D GetPosition() const { return FVector2D(X, Y); }
	virtual void SetPosition(const int32 NewX, const int32 NewY)
	{
		X = NewX;
		Y = NewY;
	}

private:
	int32 X = 0;
	int32 Y = 0;
};

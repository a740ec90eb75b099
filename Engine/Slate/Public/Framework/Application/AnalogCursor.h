#pragma once

#include "CoreMinimal.h"
#include "Framework/Application/IInputProcessor.h"

namespace AnalogCursorMode
{
	/** How the pointer follows the stick. */
	enum Type
	{
		Accelerated,
		Direct,
	};
}

/** Moves the pointer with the left stick of a gamepad while it is registered as a pre-processor. A shell: it always moves directly, without acceleration. */
class SLATE_API FAnalogCursor : public IInputProcessor
{
public:
	virtual void Tick(const float DeltaTime, FSlateApplication& SlateApp, TSharedRef<ICursor> Cursor) override;
	/** Consumes the left stick. */
	virtual bool HandleAnalogInputEvent(FSlateApplication& SlateApp, const FAnalogInputEvent& InAnalogInputEvent) override;

	void SetMode(AnalogCursorMode::Type NewMode) { Mode = NewMode; }
	/** Pixels per second, with the stick all the way out. */
	void SetMaxSpeed(float NewMaxSpeed) { MaxSpeed = NewMaxSpeed; }
	float GetMaxSpeed() const { return MaxSpeed; }

private:
	static constexpr float DeadZone = 0.1f;

	/** The position of the stick. Up and right are positive. */
	FVector2D Stick = FVector2D::ZeroVector;
	/** The part of the last movements that was less than a whole pixel. */
	FVector2D Remainder = FVector2D::ZeroVector;
	float MaxSpeed = 1500.f;
	AnalogCursorMode::Type Mode = AnalogCursorMode::Accelerated;
};

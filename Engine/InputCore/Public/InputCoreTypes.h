#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "InputCoreTypes.generated.h"

/** A key, button or axis of any input device, identified by its name. */
USTRUCT(BlueprintType)
struct ENGINE_API FKey
{
	GENERATED_BODY()

	FKey() = default;
	FKey(const FName InName)
		: KeyName(InName)
	{}
	FKey(const TCHAR* InName)
		: KeyName(InName)
	{}

	/** Returns whether the key is one of EKeys. */
	bool IsValid() const;
	bool IsModifierKey() const;
	bool IsGamepadKey() const;
	/** Returns true for the buttons, the wheel and the axes of the mouse. */
	bool IsMouseButton() const;
	bool IsAxis1D() const;
	bool IsAxis2D() const;
	bool IsAnalog() const { return IsAxis1D() || IsAxis2D(); }
	/** Returns "None" for a key that is not valid. Each key has only one display name. */
	FText GetDisplayName(bool bLongDisplayName = true) const;
	FName GetFName() const { return KeyName; }
	FString ToString() const { return KeyName.ToString(); }

	/** In property text a key is its bare name, as in Key=SpaceBar. */
	bool ExportTextItem(FString& ValueStr, const FKey& DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const;
	bool ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText);

	friend bool operator==(const FKey& A, const FKey& B) { return A.KeyName == B.KeyName; }
	friend uint32 GetTypeHash(const FKey& Key) { return GetTypeHash(Key.KeyName); }

private:
	UPROPERTY(EditAnywhere, Category="Input")
	FName KeyName;
};

template<> struct TStructOpsTypeTraits<FKey> : public TStructOpsTypeTraitsBase2<FKey>
{
	enum
	{
		WithIdenticalViaEquality = true,
		WithExportTextItem = true,
		WithImportTextItem = true
	};
};

/** The keys that the engine knows by name. */
struct ENGINE_API EKeys
{
	static const FKey Invalid;

	static const FKey A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z;
	static const FKey Zero, One, Two, Three, Four, Five, Six, Seven, Eight, Nine;
	static const FKey NumPadZero, NumPadOne, NumPadTwo, NumPadThree, NumPadFour, NumPadFive, NumPadSix, NumPadSeven, NumPadEight, NumPadNine, Multiply, Add,
		Subtract, Decimal, Divide;
	static const FKey F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12;
	static const FKey BackSpace, Tab, Enter, Pause, CapsLock, Escape, SpaceBar, PageUp, PageDown, End, Home, Left, Up, Right, Down, Insert, Delete, NumLock,
		ScrollLock;
	static const FKey Semicolon, Equals, Comma, Hyphen, Period, Slash, Tilde, LeftBracket, Backslash, RightBracket, Apostrophe;
	static const FKey LeftShift, RightShift, LeftControl, RightControl, LeftAlt, RightAlt, LeftCommand, RightCommand;
	static const FKey LeftMouseButton, RightMouseButton, MiddleMouseButton, ThumbMouseButton, ThumbMouseButton2, MouseScrollUp, MouseScrollDown, MouseX, MouseY,
		Mouse2D, MouseWheelAxis;
	static const FKey Gamepad_FaceButton_Bottom, Gamepad_FaceButton_Right, Gamepad_FaceButton_Left, Gamepad_FaceButton_Top, Gamepad_LeftShoulder,
		Gamepad_RightShoulder, Gamepad_LeftTrigger, Gamepad_RightTrigger, Gamepad_LeftThumbstick, Gamepad_RightThumbstick, Gamepad_Special_Left,
		Gamepad_Special_Right, Gamepad_DPad_Up, Gamepad_DPad_Down, Gamepad_DPad_Right, Gamepad_DPad_Left, Gamepad_LeftX, Gamepad_LeftY, Gamepad_RightX,
		Gamepad_RightY, Gamepad_LeftTriggerAxis, Gamepad_RightTriggerAxis, Gamepad_Left2D, Gamepad_Right2D;

	/** The gamepad's buttons to accept and to go back. */
	static const FKey Virtual_Accept;
	static const FKey Virtual_Back;
};

/** The names under which the platform reports the buttons of a gamepad. */
struct ENGINE_API FGamepadKeyNames
{
	static const FName FaceButtonBottom;
};

/*
 * Defines the input keys and answers questions about them from one table. Each AddKey call below
 * runs during static initialization, stores a key's display text and flags under its name, and
 * returns the FKey for the matching EKeys constant. An FKey's queries look its name up in that
 * table each time, so a key that was read from text behaves like the constant of the same name. A
 * name that is not in the table can still be held by an FKey, but it is invalid and has no flags.
 */
#include "InputCoreTypes.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(InputCoreTypes)

namespace
{
	// Each flag is a separate bit, so a key can combine them: MouseX has 2 | 8 = 10. New flags
	// need an unused bit and must fit in the uint8 of FKnownKey.
	enum EKeyFlags : uint8
	{
		Key_ModifierKey = 1,
		Key_MouseButton = 2,
		Key_GamepadKey = 4,
		Key_Axis1D = 8,
		Key_Axis2D = 16
	};

	struct FKnownKey
	{
		// Only the pointer is kept, so the text must live as long as the table. The string
		// literals passed to AddKey do.
		const TCHAR* DisplayName;
		uint8 Flags;
	};

	TMap<FName, FKnownKey>& GetKnownKeys()
	{
		// A local static is created on first use, so the table exists before the first AddKey
		// call, even if a static object elsewhere asks about a key earlier.
		static TMap<FName, FKnownKey> Keys;
		return Keys;
	}

	// Registers a key and returns it, so that the constant and its table entry share one name.
	// Adding the same name again would replace the earlier display text and flags.
	FKey AddKey(const TCHAR* Name, const TCHAR* DisplayName, uint8 Flags = 0)
	{
		GetKnownKeys().Add(Name, FKnownKey{ DisplayName, Flags });
		return FKey(Name);
	}

	bool HasKeyFlag(FName KeyName, EKeyFlags Flag)
	{
		const FKnownKey* const Known = GetKnownKeys().Find(KeyName);
		// An unknown name has no flags, so the queries built on this return false for it instead
		// of failing.
		return Known && (Known->Flags & Flag);
	}
}

// Validity means being in the table, not merely having a name. ImportTextItem accepts "Foo", but
// the resulting key is invalid.
bool FKey::IsValid() const { return GetKnownKeys().Contains(KeyName); }

bool FKey::IsModifierKey() const { return HasKeyFlag(KeyName, Key_ModifierKey); }

bool FKey::IsGamepadKey() const { return HasKeyFlag(KeyName, Key_GamepadKey); }

// This also holds for mouse movement and the wheel, because their entries carry the flag too: for
// MouseX, 10 & 2 is not zero. To find only what can be pressed, exclude the axes as well.
bool FKey::IsMouseButton() const { return HasKeyFlag(KeyName, Key_MouseButton); }

// Covers single axes only; Mouse2D has 2 | 16 = 18, and 18 & 8 is zero.
bool FKey::IsAxis1D() const { return HasKeyFlag(KeyName, Key_Axis1D); }

bool FKey::IsAxis2D() const { return HasKeyFlag(KeyName, Key_Axis2D); }

FText FKey::GetDisplayName(bool bLongDisplayName) const
{
	const FKnownKey* const Known = GetKnownKeys().Find(KeyName);
	return FText::FromString(Known ? Known->DisplayName : TEXT("None"));
}

bool FKey::ExportTextItem(FString& ValueStr, const FKey& DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	// Appends, because ValueStr may already hold the text of surrounding values. The text has no
	// quotes, a form that ImportTextItem reads back.
	ValueStr += ToString();
	return true;
}

// Reads a key name with or without quotes and moves Buffer behind it. For "SpaceBar" in quotes,
// Name starts one character in, Length becomes 8, and Buffer advances by 1 + 8 + 1 = 10. On
// failure, neither Buffer nor the key changes.
bool FKey::ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText)
{
	const bool bQuoted = *Buffer == '"';
	// bQuoted counts as 1 or 0 here, which skips the opening quote if there is one.
	const TCHAR* const Name = Buffer + bQuoted;
	int32 Length = 0;
	// The terminating zero is neither alphanumeric nor an underscore, so the scan cannot run past
	// the end of the text.
	while (FChar::IsAlnum(Name[Length]) || Name[Length] == '_')
	{
		++Length;
	}
	// Rejects a missing name, one that does not fit into an FName, and an opening quote without a
	// closing one directly after the name.
	if (Length == 0 || Length >= NAME_SIZE || (bQuoted && Name[Length] != '"'))
	{
		return false;
	}
	// The table is not consulted, so an unknown name also imports successfully; callers find out
	// through IsValid.
	KeyName = FName(Length, Name);
	Buffer = Name + Length + bQuoted;
	return true;
}

// Not registered with AddKey, so it adds no entry to the table.
const FKey EKeys::Invalid;

// These definitions run from top to bottom at startup. The order relative to static objects in
// other translation units is not fixed, so such objects should not copy these constants. Keys
// without flags, like the letters, answer false to all type queries.
const FKey EKeys::A = AddKey(TEXT("A"), TEXT("A"));
const FKey EKeys::B = AddKey(TEXT("B"), TEXT("B"));
const FKey EKeys::C = AddKey(TEXT("C"), TEXT("C"));
const FKey EKeys::D = AddKey(TEXT("D"), TEXT("D"));
const FKey EKeys::E = AddKey(TEXT("E"), TEXT("E"));
const FKey EKeys::F = AddKey(TEXT("F"), TEXT("F"));
const FKey EKeys::G = AddKey(TEXT("G"), TEXT("G"));
const FKey EKeys::H = AddKey(TEXT("H"), TEXT("H"));
const FKey EKeys::I = AddKey(TEXT("I"), TEXT("I"));
const FKey EKeys::J = AddKey(TEXT("J"), TEXT("J"));
const FKey EKeys::K = AddKey(TEXT("K"), TEXT("K"));
const FKey EKeys::L = AddKey(TEXT("L"), TEXT("L"));
const FKey EKeys::M = AddKey(TEXT("M"), TEXT("M"));
const FKey EKeys::N = AddKey(TEXT("N"), TEXT("N"));
const FKey EKeys::O = AddKey(TEXT("O"), TEXT("O"));
const FKey EKeys::P = AddKey(TEXT("P"), TEXT("P"));
const FKey EKeys::Q = AddKey(TEXT("Q"), TEXT("Q"));
const FKey EKeys::R = AddKey(TEXT("R"), TEXT("R"));
const FKey EKeys::S = AddKey(TEXT("S"), TEXT("S"));
const FKey EKeys::T = AddKey(TEXT("T"), TEXT("T"));
const FKey EKeys::U = AddKey(TEXT("U"), TEXT("U"));
const FKey EKeys::V = AddKey(TEXT("V"), TEXT("V"));
const FKey EKeys::W = AddKey(TEXT("W"), TEXT("W"));
const FKey EKeys::X = AddKey(TEXT("X"), TEXT("X"));
const FKey EKeys::Y = AddKey(TEXT("Y"), TEXT("Y"));
const FKey EKeys::Z = AddKey(TEXT("Z"), TEXT("Z"));

// The digits are registered under words and only displayed as digits. The text "0" can be
// imported, but it gives a key named "0", which is not in the table.
const FKey EKeys::Zero = AddKey(TEXT("Zero"), TEXT("0"));
const FKey EKeys::One = AddKey(TEXT("One"), TEXT("1"));
const FKey EKeys::Two = AddKey(TEXT("Two"), TEXT("2"));
const FKey EKeys::Three = AddKey(TEXT("Three"), TEXT("3"));
const FKey EKeys::Four = AddKey(TEXT("Four"), TEXT("4"));
const FKey EKeys::Five = AddKey(TEXT("Five"), TEXT("5"));
const FKey EKeys::Six = AddKey(TEXT("Six"), TEXT("6"));
const FKey EKeys::Seven = AddKey(TEXT("Seven"), TEXT("7"));
const FKey EKeys::Eight = AddKey(TEXT("Eight"), TEXT("8"));
const FKey EKeys::Nine = AddKey(TEXT("Nine"), TEXT("9"));

// The number pad has its own entries, so NumPadZero and Zero are different keys; the "Num" in the
// display text tells them apart for the user.
const FKey EKeys::NumPadZero = AddKey(TEXT("NumPadZero"), TEXT("Num 0"));
const FKey EKeys::NumPadOne = AddKey(TEXT("NumPadOne"), TEXT("Num 1"));
const FKey EKeys::NumPadTwo = AddKey(TEXT("NumPadTwo"), TEXT("Num 2"));
const FKey EKeys::NumPadThree = AddKey(TEXT("NumPadThree"), TEXT("Num 3"));
const FKey EKeys::NumPadFour = AddKey(TEXT("NumPadFour"), TEXT("Num 4"));
const FKey EKeys::NumPadFive = AddKey(TEXT("NumPadFive"), TEXT("Num 5"));
const FKey EKeys::NumPadSix = AddKey(TEXT("NumPadSix"), TEXT("Num 6"));
const FKey EKeys::NumPadSeven = AddKey(TEXT("NumPadSeven"), TEXT("Num 7"));
const FKey EKeys::NumPadEight = AddKey(TEXT("NumPadEight"), TEXT("Num 8"));
const FKey EKeys::NumPadNine = AddKey(TEXT("NumPadNine"), TEXT("Num 9"));
// These operators belong to the number pad as well, although their names lack the prefix. The main
// keyboard's minus and slash are Hyphen and Slash.
const FKey EKeys::Multiply = AddKey(TEXT("Multiply"), TEXT("Num *"));
const FKey EKeys::Add = AddKey(TEXT("Add"), TEXT("Num +"));
const FKey EKeys::Subtract = AddKey(TEXT("Subtract"), TEXT("Num -"));
const FKey EKeys::Decimal = AddKey(TEXT("Decimal"), TEXT("Num ."));
const FKey EKeys::Divide = AddKey(TEXT("Divide"), TEXT("Num /"));

// ImportTextItem takes the longest run of name characters, so "F12" is read whole and is never
// mistaken for F or F1.
const FKey EKeys::F1 = AddKey(TEXT("F1"), TEXT("F1"));
const FKey EKeys::F2 = AddKey(TEXT("F2"), TEXT("F2"));
const FKey EKeys::F3 = AddKey(TEXT("F3"), TEXT("F3"));
const FKey EKeys::F4 = AddKey(TEXT("F4"), TEXT("F4"));
const FKey EKeys::F5 = AddKey(TEXT("F5"), TEXT("F5"));
const FKey EKeys::F6 = AddKey(TEXT("F6"), TEXT("F6"));
const FKey EKeys::F7 = AddKey(TEXT("F7"), TEXT("F7"));
const FKey EKeys::F8 = AddKey(TEXT("F8"), TEXT("F8"));
const FKey EKeys::F9 = AddKey(TEXT("F9"), TEXT("F9"));
const FKey EKeys::F10 = AddKey(TEXT("F10"), TEXT("F10"));
const FKey EKeys::F11 = AddKey(TEXT("F11"), TEXT("F11"));
const FKey EKeys::F12 = AddKey(TEXT("F12"), TEXT("F12"));

const FKey EKeys::BackSpace = AddKey(TEXT("BackSpace"), TEXT("Backspace"));
const FKey EKeys::Tab = AddKey(TEXT("Tab"), TEXT("Tab"));
const FKey EKeys::Enter = AddKey(TEXT("Enter"), TEXT("Enter"));
const FKey EKeys::Pause = AddKey(TEXT("Pause"), TEXT("Pause"));
// Display text is not meant for import. Unquoted "Caps Lock" would be read as "Caps" with " Lock"
// left over, and in quotes it would fail, because a space follows the name instead of the closing
// quote.
const FKey EKeys::CapsLock = AddKey(TEXT("CapsLock"), TEXT("Caps Lock"));
const FKey EKeys::Escape = AddKey(TEXT("Escape"), TEXT("Escape"));
const FKey EKeys::SpaceBar = AddKey(TEXT("SpaceBar"), TEXT("Space Bar"));
const FKey EKeys::PageUp = AddKey(TEXT("PageUp"), TEXT("Page Up"));
const FKey EKeys::PageDown = AddKey(TEXT("PageDown"), TEXT("Page Down"));
const FKey EKeys::End = AddKey(TEXT("End"), TEXT("End"));
const FKey EKeys::Home = AddKey(TEXT("Home"), TEXT("Home"));
const FKey EKeys::Left = AddKey(TEXT("Left"), TEXT("Left"));
const FKey EKeys::Up = AddKey(TEXT("Up"), TEXT("Up"));
const FKey EKeys::Right = AddKey(TEXT("Right"), TEXT("Right"));
const FKey EKeys::Down = AddKey(TEXT("Down"), TEXT("Down"));
const FKey EKeys::Insert = AddKey(TEXT("Insert"), TEXT("Insert"));
const FKey EKeys::Delete = AddKey(TEXT("Delete"), TEXT("Delete"));
// The lock keys carry no modifier flag, so IsModifierKey returns false for them, as it does for
// CapsLock.
const FKey EKeys::NumLock = AddKey(TEXT("NumLock"), TEXT("Num Lock"));
const FKey EKeys::ScrollLock = AddKey(TEXT("ScrollLock"), TEXT("Scroll Lock"));

// Punctuation is named in words because ImportTextItem accepts only alphanumeric characters and
// underscores. For ";" the length would be 0 and the import would fail.
const FKey EKeys::Semicolon = AddKey(TEXT("Semicolon"), TEXT("Semicolon"));
const FKey EKeys::Equals = AddKey(TEXT("Equals"), TEXT("Equals"));
const FKey EKeys::Comma = AddKey(TEXT("Comma"), TEXT("Comma"));
const FKey EKeys::Hyphen = AddKey(TEXT("Hyphen"), TEXT("Hyphen"));
const FKey EKeys::Period = AddKey(TEXT("Period"), TEXT("Period"));
const FKey EKeys::Slash = AddKey(TEXT("Slash"), TEXT("Slash"));
const FKey EKeys::Tilde = AddKey(TEXT("Tilde"), TEXT("Tilde"));
const FKey EKeys::LeftBracket = AddKey(TEXT("LeftBracket"), TEXT("Left Bracket"));
const FKey EKeys::Backslash = AddKey(TEXT("Backslash"), TEXT("Backslash"));
const FKey EKeys::RightBracket = AddKey(TEXT("RightBracket"), TEXT("Right Bracket"));
const FKey EKeys::Apostrophe = AddKey(TEXT("Apostrophe"), TEXT("Apostrophe"));

// The left and right keys are separate entries, and no entry stands for both. Code that wants any
// Shift has to check the two.
const FKey EKeys::LeftShift = AddKey(TEXT("LeftShift"), TEXT("Left Shift"), Key_ModifierKey);
const FKey EKeys::RightShift = AddKey(TEXT("RightShift"), TEXT("Right Shift"), Key_ModifierKey);
const FKey EKeys::LeftControl = AddKey(TEXT("LeftControl"), TEXT("Left Ctrl"), Key_ModifierKey);
const FKey EKeys::RightControl = AddKey(TEXT("RightControl"), TEXT("Right Ctrl"), Key_ModifierKey);
const FKey EKeys::LeftAlt = AddKey(TEXT("LeftAlt"), TEXT("Left Alt"), Key_ModifierKey);
const FKey EKeys::RightAlt = AddKey(TEXT("RightAlt"), TEXT("Right Alt"), Key_ModifierKey);
const FKey EKeys::LeftCommand = AddKey(TEXT("LeftCommand"), TEXT("Left Cmd"), Key_ModifierKey);
const FKey EKeys::RightCommand = AddKey(TEXT("RightCommand"), TEXT("Right Cmd"), Key_ModifierKey);

const FKey EKeys::LeftMouseButton = AddKey(TEXT("LeftMouseButton"), TEXT("Left Mouse Button"), Key_MouseButton);
const FKey EKeys::RightMouseButton = AddKey(TEXT("RightMouseButton"), TEXT("Right Mouse Button"), Key_MouseButton);
const FKey EKeys::MiddleMouseButton = AddKey(TEXT("MiddleMouseButton"), TEXT("Middle Mouse Button"), Key_MouseButton);
const FKey EKeys::ThumbMouseButton = AddKey(TEXT("ThumbMouseButton"), TEXT("Thumb Mouse Button"), Key_MouseButton);
const FKey EKeys::ThumbMouseButton2 = AddKey(TEXT("ThumbMouseButton2"), TEXT("Thumb Mouse Button 2"), Key_MouseButton);
// A wheel step counts as a button here and has no axis flag. The wheel as an axis is the separate
// key MouseWheelAxis, with 2 | 8 = 10.
const FKey EKeys::MouseScrollUp = AddKey(TEXT("MouseScrollUp"), TEXT("Mouse Wheel Up"), Key_MouseButton);
const FKey EKeys::MouseScrollDown = AddKey(TEXT("MouseScrollDown"), TEXT("Mouse Wheel Down"), Key_MouseButton);
const FKey EKeys::MouseX = AddKey(TEXT("MouseX"), TEXT("Mouse X"), Key_MouseButton | Key_Axis1D);
const FKey EKeys::MouseY = AddKey(TEXT("MouseY"), TEXT("Mouse Y"), Key_MouseButton | Key_Axis1D);
// The combined movement is a key of its own, with 2 | 16 = 18. It is a 2D axis and not a 1D one,
// unlike MouseX and MouseY.
const FKey EKeys::Mouse2D = AddKey(TEXT("Mouse2D"), TEXT("Mouse XY"), Key_MouseButton | Key_Axis2D);
const FKey EKeys::MouseWheelAxis = AddKey(TEXT("MouseWheelAxis"), TEXT("Mouse Wheel Axis"), Key_MouseButton | Key_Axis1D);

// The face buttons are named by position, so the names do not depend on what a particular gamepad
// prints on them.
const FKey EKeys::Gamepad_FaceButton_Bottom = AddKey(TEXT("Gamepad_FaceButton_Bottom"), TEXT("Gamepad Face Button Bottom"), Key_GamepadKey);
const FKey EKeys::Gamepad_FaceButton_Right = AddKey(TEXT("Gamepad_FaceButton_Right"), TEXT("Gamepad Face Button Right"), Key_GamepadKey);
const FKey EKeys::Gamepad_FaceButton_Left = AddKey(TEXT("Gamepad_FaceButton_Left"), TEXT("Gamepad Face Button Left"), Key_GamepadKey);
const FKey EKeys::Gamepad_FaceButton_Top = AddKey(TEXT("Gamepad_FaceButton_Top"), TEXT("Gamepad Face Button Top"), Key_GamepadKey);
const FKey EKeys::Gamepad_LeftShoulder = AddKey(TEXT("Gamepad_LeftShoulder"), TEXT("Gamepad Left Shoulder"), Key_GamepadKey);
const FKey EKeys::Gamepad_RightShoulder = AddKey(TEXT("Gamepad_RightShoulder"), TEXT("Gamepad Right Shoulder"), Key_GamepadKey);
// Each trigger has two keys: this one without an axis flag, and Gamepad_LeftTriggerAxis with 4 | 8
// = 12.
const FKey EKeys::Gamepad_LeftTrigger = AddKey(TEXT("Gamepad_LeftTrigger"), TEXT("Gamepad Left Trigger"), Key_GamepadKey);
const FKey EKeys::Gamepad_RightTrigger = AddKey(TEXT("Gamepad_RightTrigger"), TEXT("Gamepad Right Trigger"), Key_GamepadKey);
// The thumbstick keys have no axis flag either; the sticks' axes are the X, Y and 2D keys further
// down.
const FKey EKeys::Gamepad_LeftThumbstick = AddKey(TEXT("Gamepad_LeftThumbstick"), TEXT("Gamepad Left Thumbstick"), Key_GamepadKey);
const FKey EKeys::Gamepad_RightThumbstick = AddKey(TEXT("Gamepad_RightThumbstick"), TEXT("Gamepad Right Thumbstick"), Key_GamepadKey);
const FKey EKeys::Gamepad_Special_Left = AddKey(TEXT("Gamepad_Special_Left"), TEXT("Gamepad Special Left"), Key_GamepadKey);
const FKey EKeys::Gamepad_Special_Right = AddKey(TEXT("Gamepad_Special_Right"), TEXT("Gamepad Special Right"), Key_GamepadKey);
const FKey EKeys::Gamepad_DPad_Up = AddKey(TEXT("Gamepad_DPad_Up"), TEXT("Gamepad DPad Up"), Key_GamepadKey);
const FKey EKeys::Gamepad_DPad_Down = AddKey(TEXT("Gamepad_DPad_Down"), TEXT("Gamepad DPad Down"), Key_GamepadKey);
const FKey EKeys::Gamepad_DPad_Right = AddKey(TEXT("Gamepad_DPad_Right"), TEXT("Gamepad DPad Right"), Key_GamepadKey);
const FKey EKeys::Gamepad_DPad_Left = AddKey(TEXT("Gamepad_DPad_Left"), TEXT("Gamepad DPad Left"), Key_GamepadKey);
const FKey EKeys::Gamepad_LeftX = AddKey(TEXT("Gamepad_LeftX"), TEXT("Gamepad Left X"), Key_GamepadKey | Key_Axis1D);
const FKey EKeys::Gamepad_LeftY = AddKey(TEXT("Gamepad_LeftY"), TEXT("Gamepad Left Y"), Key_GamepadKey | Key_Axis1D);
const FKey EKeys::Gamepad_RightX = AddKey(TEXT("Gamepad_RightX"), TEXT("Gamepad Right X"), Key_GamepadKey | Key_Axis1D);
const FKey EKeys::Gamepad_RightY = AddKey(TEXT("Gamepad_RightY"), TEXT("Gamepad Right Y"), Key_GamepadKey | Key_Axis1D);
const FKey EKeys::Gamepad_LeftTriggerAxis = AddKey(TEXT("Gamepad_LeftTriggerAxis"), TEXT("Gamepad Left Trigger Axis"), Key_GamepadKey | Key_Axis1D);
const FKey EKeys::Gamepad_RightTriggerAxis = AddKey(TEXT("Gamepad_RightTriggerAxis"), TEXT("Gamepad Right Trigger Axis"), Key_GamepadKey | Key_Axis1D);
// The flags are 4 | 16 = 20, so this is a gamepad key and a 2D axis, while IsAxis1D returns false.
const FKey EKeys::Gamepad_Left2D = AddKey(TEXT("Gamepad_Left2D"), TEXT("Gamepad Left2D"), Key_GamepadKey | Key_Axis2D);
const FKey EKeys::Gamepad_Right2D = AddKey(TEXT("Gamepad_Right2D"), TEXT("Gamepad Right2D"), Key_GamepadKey | Key_Axis2D);

// These are copies of gamepad keys and not new entries, so they equal the originals and share
// their display text. Importing the text "Virtual_Accept" would give an invalid key. They must
// stay below the keys that they copy, because initialization follows the order of definition.
const FKey EKeys::Virtual_Accept = Gamepad_FaceButton_Bottom;
const FKey EKeys::Virtual_Back = Gamepad_FaceButton_Right;

// Takes the name from the constant instead of repeating the text, so the two cannot differ. It has
// to stay below that constant, or it would read a key that is not yet initialized.
const FName FGamepadKeyNames::FaceButtonBottom = EKeys::Gamepad_FaceButton_Bottom.GetFName();

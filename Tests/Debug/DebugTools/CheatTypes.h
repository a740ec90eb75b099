/*
 * Supplies reflected enums, asset and tool classes, and two cheat manager extensions whose
 * functions cover many parameter kinds. Functions append an entry to the shared text Calls or set
 * a bool, so a caller can tell afterwards what ran and with which values. Two other functions hand
 * out FTestToolFilter objects, one for a single cheat's parameter and one for a whole base class.
 */
#pragma once

#include "Debug/KRCheatBoardFunctionCategoryProvider.h"
#include "Debug/KRCheatBoardParameterFilter.h"
#include "Engine/DataAsset.h"
#include "GameFramework/Actor.h"
#include "GameFramework/CheatManager.h"
#include "Templates/SubclassOf.h"
#include "UObject/CheatBoardFlag.h"
#include "CheatTypes.generated.h"

UENUM()
enum class ETestPace : uint8
{
	Slow,
	VeryFast,
};

// Unscoped, so JigTakeValues takes it through TEnumAsByte, which stores one byte. Its values must
// therefore stay between 0 and 255.
UENUM()
enum ETestSide : int
{
	TS_Left,
	TS_Right,
};

UCLASS()
class UTestTicket : public UDataAsset
{
	GENERATED_BODY()
};

UCLASS()
class UTestReturnTicket : public UTestTicket
{
	GENERATED_BODY()
};

UCLASS(Blueprintable)
class UTestTool : public UObject
{
	GENERATED_BODY()
};

// Cannot be instantiated, but the class itself still fits a TSubclassOf<UTestTool> parameter.
UCLASS(Abstract)
class UTestAbstractTool : public UTestTool
{
	GENERATED_BODY()
};

UCLASS(Deprecated)
class UDEPRECATED_TestTool : public UTestTool
{
	GENERATED_BODY()
};

UCLASS()
class UTestZither : public UTestAbstractTool
{
	GENERATED_BODY()
};

UCLASS()
class UTestAwl : public UTestTool
{
	GENERATED_BODY()
};

/** Leaves out the class of one name, and shows the others with a mark. */
class FTestToolFilter : public IKRCheatBoardParameterFilter
{
public:
	// Copies both texts into strings, because JigTakeOtherTool_ParamFilter passes a pointer into a
	// temporary that dies with its statement.
	FTestToolFilter(const TCHAR* InMark, const TCHAR* InHidden)
		: Mark(InMark)
		, Hidden(InHidden)
	{}
	virtual FString GetPrettifiedClassName(UClass* Class) const override { return Mark + IKRCheatBoardParameterFilter::GetPrettifiedClassName(Class); }
	// GetName has no U prefix, so "TestAwl" hides UTestAwl. The match is on the whole name, and
	// classes derived from the hidden one stay.
	virtual bool IsClassFilteredOut(UClass* Class) const override { return Class->GetName() == Hidden; }

private:
	FString Mark, Hidden;
};

/** The base of the cheats below. Its functions are listed too. No cheat of the game has a name with "jig". */
UCLASS()
class UTestCheatsBase : public UCheatManagerExtension
{
	GENERATED_BODY()

public:
	UFUNCTION(CheatBoard)
	void JigInherited() { Calls += TEXT("Inherited;"); }
	// Here the setter alone is marked; JigFan has it the other way round.
	UFUNCTION()
	bool JigLamp_Get() const { return bLamp; }
	UFUNCTION(CheatBoard)
	void JigLamp(bool bOn) { bLamp = bOn; }

	// Grows in call order, one entry ending in a semicolon for each recorded call. Nothing here
	// empties it.
	FString Calls;
	bool bLamp = false;
};

/** Cheats of every kind. They record their calls. */
UCLASS()
class UTestCheats : public UTestCheatsBase, public IKRCheatBoardFunctionCategoryProvider
{
	GENERATED_BODY()

public:
	// The first key differs in case from JigLamp, and the values differ in their bars, numbers and
	// capitals on purpose.
	virtual TMap<FString, FString> GetFunctionCategories() const override
	{
		return { { TEXT("jiglamp"), TEXT("Tests|House:5") }, { TEXT("JigFan"), TEXT("Tests||House:-3") }, { TEXT("JigTakeTool"), TEXT("tests") },
			{ TEXT("JigSpeed_Get"), TEXT("|") } };
	}

	UFUNCTION()
	void JigUnmarked() {}

	// The getter alone is marked.
	UFUNCTION(CheatBoard)
	bool JigFan_Get() const { return bFan; }
	UFUNCTION()
	void JigFan(bool bOn) { bFan = bOn; }

	// These make no toggle, because the setter takes two values.
	UFUNCTION(CheatBoard)
	bool JigSpeed_Get() const { return true; }
	UFUNCTION(CheatBoard)
	void JigSpeed(bool bOn, int32 Level) {}

	UFUNCTION(CheatBoard)
	void JigTakeValues(bool bFlag, ETestPace Pace, TEnumAsByte<ETestSide> Side, uint8 Small, int64 Large, double Ratio)
	{
		// For true, VeryFast, TS_Right, 7, 8 and 0.5 this adds "TakeValues 1 1 1 7 8 0.50;". The
		// enums are cast because Printf needs plain integers.
		Calls += FString::Printf(TEXT("TakeValues %d %d %d %d %lld %.2f;"), bFlag, int32(Pace), int32(Side.GetValue()), Small, Large, Ratio);
	}
	UFUNCTION(CheatBoard)
	int32 JigTakeTexts(const FString& Line, FName Name, const FText& Label)
	{
		Calls += FString::Printf(TEXT("TakeTexts %s,%s,%s;"), *Line, *Name.ToString(), *Label.ToString());
		return 0;
	}
	// GetNameSafe turns a null class into "None", so the entry is then "TakeTool None;".
	UFUNCTION(CheatBoard)
	void JigTakeTool(TSubclassOf<UTestTool> Tool) { Calls += TEXT("TakeTool ") + GetNameSafe(Tool) + TEXT(";"); }
	UFUNCTION(CheatBoard)
	void JigTakeOtherTool(TSubclassOf<UTestTool> Tool) {}
	UFUNCTION()
	FKRCheatBoardParameterFilter JigTakeOtherTool_ParamFilter(FName Parameter) const
	{
		FKRCheatBoardParameterFilter Result;
		// The mark is the parameter's name and a blank, so a class offered for Tool is shown with
		// "Tool " before it.
		Result.Filter = MakeShared<FTestToolFilter>(*(Parameter.ToString() + TEXT(" ")), TEXT(""));
		return Result;
	}
	UFUNCTION(CheatBoard)
	void JigTakeTicket(UTestTicket* Ticket, int32 Number) { Calls += FString::Printf(TEXT("TakeTicket %s %d;"), *GetNameSafe(Ticket), Number); }
	UFUNCTION(CheatBoard)
	void JigTakePlace(int32 Number, FVector Place) { Calls += TEXT("TakePlace;"); }
	UFUNCTION(CheatBoard)
	void JigTakeActor(AActor* Actor) { Calls += TEXT("TakeActor;"); }

	UFUNCTION(CheatBoard)
	FKRCheatBoardGlobalParameterFilter JigToolFilter() const
	{
		FKRCheatBoardGlobalParameterFilter Result;
		Result.Filter = MakeShared<FTestToolFilter>(TEXT("My "), TEXT("TestAwl"));
		// UObject is the base of all object classes, so the filter is not tied to tools.
		Result.BaseClassType = UObject::StaticClass();
		return Result;
	}

	bool bFan = false;
};

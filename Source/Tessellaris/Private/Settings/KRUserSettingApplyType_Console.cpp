/*
 * Keeps a setting and the console variable of the same name in step, in both directions.
 * TryUpdateCvarValue writes the setting's value out, and CheckCvarValueForUpdates takes over what
 * someone else wrote to the variable. MirroredValue, the variable's content as last seen here,
 * lets the check tell a foreign change from its own writing.
 */
#include "Settings/KRUserSettingApplyType.h"

#include "CoreGlobals.h"
#include "HAL/IConsoleManager.h"
#include "KRLogCategories.h"
#include "Settings/KRUserSetting.h"

IConsoleVariable* UKRUserSettingApplyType::FindCvar() const
{
	// Only one store can speak for the process.
	return UserSetting->ShouldUseCVar() && GetOwnerOptionInterface()->IsGlobalManager() ? IConsoleManager::Get().FindConsoleVariable( *GetKey() ) : nullptr;
}

// Reads in the type of AppliedValue; for a type that console variables lack the result is empty,
// which CheckCvarValueForUpdates treats as nothing to do.
FVariant UKRUserSettingApplyType::ReadCvar( const IConsoleVariable& cvar ) const
{
	switch( AppliedValue.GetType() )
	{
	case EVariantTypes::Int32: return FVariant( cvar.GetInt() );
	case EVariantTypes::Float: return FVariant( cvar.GetFloat() );
	case EVariantTypes::Bool: return FVariant( cvar.GetBool() );
	default: return FVariant();
	}
}

void UKRUserSettingApplyType::TryRegisterCvarValue()
{
	if( !UserSetting->ShouldUseCVar() || !GetOwnerOptionInterface()->IsGlobalManager() )
	{
		return;
	}
	// A variable that already exists is not registered again; it receives the setting's value.
	if( FindCvar() )
	{
		TryUpdateCvarValue();
		return;
	}

	IConsoleManager& Console = IConsoleManager::Get();
	const FString Help = UserSetting->DocString.TrimStartAndEnd().IsEmpty() ? UserSetting->ToolTip.ToString() : UserSetting->DocString;
	const uint32 Flags = ECVF_RenderThreadSafe | ECVF_Scalability;
	switch( AppliedValue.GetType() )
	{
	case EVariantTypes::Bool: Console.RegisterConsoleVariable( *GetKey(), AppliedValue.GetValue<bool>(), *Help, Flags ); break;
	case EVariantTypes::Int32: Console.RegisterConsoleVariable( *GetKey(), AppliedValue.GetValue<int32>(), *Help, Flags ); break;
	case EVariantTypes::Float: Console.RegisterConsoleVariable( *GetKey(), AppliedValue.GetValue<float>(), *Help, Flags ); break;
	default: UE_LOG( LogUserSetting, Warning, TEXT( "Trying to register console variable (%s) with unsupported type" ), *GetKey() ); return;
	}
	// The command line may have a value waiting for the variable: it then differs from this one, and is taken over.
	MirroredValue = AppliedValue;
	UE_LOG( LogConfig, Verbose, TEXT( "Registerd Cvar: %s with value %s" ), *GetKey(), *VariantAsString( AppliedValue ) );
}

void UKRUserSettingApplyType::TryUpdateCvarValue()
{
	IConsoleVariable* const Cvar = FindCvar();
	if( !Cvar )
	{
		return;
	}
	const FVariant& Value = GetAppliedValue();
	FString Text;
	switch( AppliedValue.GetType() )
	{
	case EVariantTypes::Int32: Text = FString::Printf( TEXT( "%d" ), Value.GetValue<int32>() ); break;
	case EVariantTypes::Float: Text = FString::Printf( TEXT( "%g" ), Value.GetValue<float>() ); break;
	case EVariantTypes::Bool: Text = Value.GetValue<bool>() ? TEXT( "1" ) : TEXT( "0" ); break;
	default: return;
	}
	Cvar->SetWithCurrentPriority( *Text );
	// Read back instead of copied, since %g keeps six significant digits: 1234567 is written as
	// 1.23457e+06 and reads as 1234570. Against a plain copy the next check would see a foreign
	// change and force the rounded value on the setting.
	MirroredValue = ReadCvar( *Cvar );
}

// True means that a foreign value was found, not that the setting accepted it.
bool UKRUserSettingApplyType::CheckCvarValueForUpdates()
{
	const IConsoleVariable* const Cvar = FindCvar();
	const FVariant ConsoleValue = Cvar ? ReadCvar( *Cvar ) : FVariant();
	if( ConsoleValue.IsEmpty() || ConsoleValue == MirroredValue || ConsoleValue == GetAppliedValue() )
	{
		return false;
	}
	UE_LOG( LogUserSetting, Verbose, TEXT( "User setting (%s) updated by cvar sink from %s to %s" ), *GetKey(), *VariantAsString( GetAppliedValue() ),
		*VariantAsString( ConsoleValue ) );
	ForceSetValue( ConsoleValue, true );
	TryUpdateCvarValue(); // the variable does not keep a value that was refused
	return true;
}

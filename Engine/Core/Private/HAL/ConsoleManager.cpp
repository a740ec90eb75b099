/*
 * Keeps console variables and commands by name, and runs the lines a user types into the console.
 * Values travel as text: each setter ends in the Set of the typed variable, which checks the
 * priority of the caller, stores the value, copies it to bound globals and reports a change.
 * Values for names without a variable are remembered and applied on registration. The manager
 * guards its tables with one lock, but calls sinks, visitors and typed commands without holding it
 * itself. Objects that register themselves unregister in their destructors, so the manager has to
 * outlive them.
 */
#include "HAL/IConsoleManager.h"

#include "Containers/Map.h"
#include "CoreGlobals.h"
#include "Logging/LogSuppressionInterface.h"
#include "Misc/Parse.h"
#include "Misc/ScopeLock.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace
{
	// The part of the flags that tells who set the value last. It is compared as a number, and the
	// larger one wins.
	constexpr uint32 PriorityOf(uint32 Flags) { return Flags & ECVF_SetByMask; }

	FCriticalSection& GetStringValueLock()
	{
		// It is never deleted, so string variables can still be used while static objects are
		// destroyed. All of them share this lock.
		static FCriticalSection& Lock = *new FCriticalSection();
		return Lock;
	}

	// The words "on", "yes" and "true" also count as 1 for a variable that is a number.
	void FromText(const TCHAR* Text, float& Value)
	{
		Value = FCString::Atof(Text);
		Value = Value == 0.f && FCString::ToBool(Text) ? 1.f : Value;
	}
	void FromText(const TCHAR* Text, int32& Value)
	{
		Value = FCString::Atoi(Text);
		Value = Value == 0 && FCString::ToBool(Text) ? 1 : Value;
	}
	void FromText(const TCHAR* Text, bool& Value)
	{
		// The text is read as a float, because 0.5 should be true and an integer would cut it to
		// 0.
		float Number;
		FromText(Text, Number);
		Value = Number != 0.f;
	}
	void FromText(const TCHAR* Text, FString& Value) { Value = Text; }

	FString ToText(int32 Value) { return FString::FromInt(Value); }
	/** Returns the shortest text that gives the same number again, because values are set and kept as text. */
	FString ToText(float Value)
	{
		// In fixed notation the largest float has 39 digits, and the smallest ones stay below 60
		// characters, so the buffer is large enough.
		char Digits[128];
		const FString Text(int32(std::to_chars(Digits, Digits + sizeof(Digits), Value, std::chars_format::fixed).ptr - Digits), Digits);
		// A whole number gets a fraction, so 5 is shown as "5.0". Infinity and NaN are left as
		// they are.
		return Text.Contains(TEXT(".")) || !std::isfinite(Value) ? Text : Text + TEXT(".0");
	}
	FString ToText(bool Value) { return Value ? TEXT("true") : TEXT("false"); }
	FString ToText(const FString& Value) { return Value; }

	template<typename T> bool AreSame(const T& A, const T& B)
	{
		if constexpr (std::is_same_v<T, FString>)
		{
			return A.Equals(B);
		}
		else
		{
			return A == B;
		}
	}

	/** The name, the help text and the flags of any console object. */
	template<typename BaseType> class TNamedConsoleObject : public BaseType
	{
	public:
		TNamedConsoleObject(const TCHAR* InName, const TCHAR* InHelp, uint32 InFlags)
			: Name(InName)
			, Help(InHelp ? InHelp : TEXT(""))
			, Flags(InFlags)
		{}

		const FString& GetName() const override { return Name; }
		const TCHAR* GetHelp() const override { return *Help; }
		EConsoleVariableFlags GetFlags() const override { return EConsoleVariableFlags(Flags); }
		void SetFlags(EConsoleVariableFlags Value) override { Flags = Value; }

	protected:
		const FString Name;
		FString Help;
		uint32 Flags;
	};
}

FString TConsoleVariableData<FString>::GetValueOnGameThread() const
{
	// The text is copied under the lock, because another thread may replace it, and with it the
	// memory of its characters.
	FScopeLock Guard(&GetStringValueLock());
	return Value;
}

void TConsoleVariableData<FString>::SetValue(const FString& NewValue)
{
	FScopeLock Guard(&GetStringValueLock());
	Value = NewValue;
}

const TCHAR* GetConsoleVariableSetByName(EConsoleVariableFlags InSetBy)
{
	switch (PriorityOf(InSetBy))
	{
	case ECVF_SetByConstructor: return TEXT("Constructor");
	case ECVF_SetByScalability: return TEXT("Scalability");
	case ECVF_SetByGameSetting: return TEXT("GameSetting");
	case ECVF_SetByProjectSetting: return TEXT("ProjectSetting");
	case ECVF_SetBySystemSettingsIni: return TEXT("SystemSettingsIni");
	case ECVF_SetByDeviceProfile: return TEXT("DeviceProfile");
	case ECVF_SetByConsoleVariablesIni: return TEXT("ConsoleVariablesIni");
	case ECVF_SetByCommandline: return TEXT("Commandline");
	case ECVF_SetByCode: return TEXT("Code");
	case ECVF_SetByConsole: return TEXT("Console");
	default: return TEXT("Unknown");
	}
}

// Numbers are turned into text too, so that they pass the same priority check and notifications as
// any other value.
void IConsoleVariable::Set(int32 InValue, EConsoleVariableFlags SetBy) { Set(*ToText(InValue), SetBy); }

void IConsoleVariable::Set(float InValue, EConsoleVariableFlags SetBy) { Set(*ToText(InValue), SetBy); }

namespace
{
	// It starts as true, so the first call of the sinks runs them even if nothing has been set.
	std::atomic<bool> bHaveVariablesChanged = true;
}

/** A console variable of one type. It has a value of its own, and copies it to the global variables that are bound to it. */
template<typename T> class TConsoleVariable final : public TNamedConsoleObject<IConsoleVariable>
{
public:
	TConsoleVariable(const TCHAR* InName, const T& InDefaultValue, const TCHAR* InHelp, uint32 InFlags)
		: TNamedConsoleObject(InName, InHelp, InFlags)
		, DefaultValue(InDefaultValue)
		, Data(InDefaultValue)
	{}

	using IConsoleVariable::Set;
	void Set(const TCHAR* InValue, EConsoleVariableFlags SetBy) override
	{
		// An equal priority may overwrite, so among equals the last one wins.
		if (PriorityOf(SetBy) < PriorityOf(Flags))
		{
			UE_LOG(LogCore, Verbose, TEXT("%s keeps its value, because %s may not change a value that %s has set"), *Name, GetConsoleVariableSetByName(SetBy),
				GetConsoleVariableSetByName(GetFlags()));
			return;
		}
		// The new priority is kept even if the value stays the same, and then protects it against
		// lower ones. The other flags do not change.
		Flags = (Flags & ~uint32(ECVF_SetByMask)) | PriorityOf(SetBy);

		T NewValue{};
		FromText(InValue, NewValue);
		// This has to be compared before the value is stored. Listeners are called afterwards, so
		// they already see the new value.
		const bool bChanged = !AreSame(GetValue(), NewValue);
		Store(NewValue);
		if (bChanged)
		{
			bHaveVariablesChanged = true;
			ChangedCallback.ExecuteIfBound(this);
			ChangedDelegate.Broadcast(this);
		}
	}

	bool GetBool() const override
	{
		bool Value = false;
		// Going through text makes the words count for string variables as well, so "on" is true.
		FromText(*GetString(), Value);
		return Value;
	}
	int32 GetInt() const override
	{
		if constexpr (std::is_arithmetic_v<T>)
		{
			// A float loses its fraction here: 0.9 gives 0, although GetBool gives true for it.
			return int32(GetValue());
		}
		else
		{
			return FCString::Atoi(*GetValue());
		}
	}
	float GetFloat() const override
	{
		if constexpr (std::is_arithmetic_v<T>)
		{
			return float(GetValue());
		}
		else
		{
			return FCString::Atof(*GetValue());
		}
	}
	FString GetString() const override { return ToText(GetValue()); }
	FString GetDefaultValue() const override { return ToText(DefaultValue); }

	bool IsVariableBool() const override { return std::is_same_v<T, bool>; }
	bool IsVariableInt() const override { return std::is_same_v<T, int32>; }
	bool IsVariableFloat() const override { return std::is_same_v<T, float>; }
	bool IsVariableString() const override { return std::is_same_v<T, FString>; }

	TConsoleVariableData<bool>* AsVariableBool() override { return GetDataAs<bool>(); }
	TConsoleVariableData<int32>* AsVariableInt() override { return GetDataAs<int32>(); }
	TConsoleVariableData<float>* AsVariableFloat() override { return GetDataAs<float>(); }
	TConsoleVariableData<FString>* AsVariableString() override { return GetDataAs<FString>(); }

	FConsoleVariableMulticastDelegate& OnChangedDelegate() override { return ChangedDelegate; }

	void Bind(T& Global)
	{
		// The first global that is bound supplies the value from now on, and a later one is
		// overwritten with it. Adding must come first, because GetValue reads the first bound
		// global.
		BoundGlobals.AddUnique(&Global);
		Store(GetValue());
	}

	void Unbind(const void* Global)
	{
		Data.SetValue(GetValue()); // the owner may have written to the global variable directly
		// If the first global is removed, the next one supplies the value, or Data if none is
		// left.
		BoundGlobals.RemoveAll([Global](const T* Bound) { return Bound == Global; });
	}

private:
	T GetValue() const
	{
		// A bound global is read directly, so that a value its owner wrote without Set is seen.
		// Such a write does not call any listeners.
		if (BoundGlobals.Num() == 0)
		{
			return Data.GetValueOnGameThread();
		}
		if constexpr (std::is_same_v<T, FString>)
		{
			return *BoundGlobals[0];
		}
		else
		{
			return std::atomic_ref<T>(*BoundGlobals[0]).load(std::memory_order_relaxed);
		}
	}

	void Store(const T& Value)
	{
		Data.SetValue(Value);
		for (T* Global : BoundGlobals)
		{
			if constexpr (std::is_same_v<T, FString>)
			{
				*Global = Value;
			}
			else
			{
				std::atomic_ref<T>(*Global).store(Value, std::memory_order_relaxed); // worker threads may read it at the same time
			}
		}
	}

	template<typename Other> TConsoleVariableData<Other>* GetDataAs()
	{
		if constexpr (std::is_same_v<T, Other>)
		{
			return &Data;
		}
		else
		{
			return nullptr;
		}
	}

	// For a variable with a bound global this is what the global held at the first registration.
	const T DefaultValue;
	TConsoleVariableData<T> Data;
	// The globals belong to others and have to be unbound before they are destroyed.
	TArray<T*> BoundGlobals;
	FConsoleVariableDelegate ChangedCallback;
	FConsoleVariableMulticastDelegate ChangedDelegate;
};

namespace
{
	class FConsoleCommand final : public TNamedConsoleObject<IConsoleCommand>
	{
	public:
		FConsoleCommand(const TCHAR* InName, const TCHAR* InHelp, uint32 InFlags, const FConsoleCommandWithWorldArgsAndOutputDeviceDelegate& InCommand)
			: TNamedConsoleObject(InName, InHelp, InFlags)
			, Command(InCommand)
		{}

		bool Execute(const TArray<FString>& Args, UWorld* InWorld, FOutputDevice& OutputDevice) override
		{
			const auto Kept = Command; // the command may unregister itself while it runs
			return Kept.ExecuteIfBound(Args, InWorld, OutputDevice);
		}

	private:
		FConsoleCommandWithWorldArgsAndOutputDeviceDelegate Command;
	};

	class FConsoleManager final : public IConsoleManager
	{
	public:
		IConsoleVariable* RegisterConsoleVariable(const TCHAR* Name, bool DefaultValue, const TCHAR* Help, uint32 Flags) override
		{
			return Register<bool>(Name, DefaultValue, Help, Flags);
		}
		IConsoleVariable* RegisterConsoleVariable(const TCHAR* Name, int32 DefaultValue, const TCHAR* Help, uint32 Flags) override
		{
			return Register<int32>(Name, DefaultValue, Help, Flags);
		}
		IConsoleVariable* RegisterConsoleVariable(const TCHAR* Name, float DefaultValue, const TCHAR* Help, uint32 Flags) override
		{
			return Register<float>(Name, DefaultValue, Help, Flags);
		}
		IConsoleVariable* RegisterConsoleVariable(const TCHAR* Name, const FString& DefaultValue, const TCHAR* Help, uint32 Flags) override
		{
			return Register<FString>(Name, DefaultValue, Help, Flags);
		}

		IConsoleVariable* RegisterConsoleVariableRef(const TCHAR* Name, bool& RefValue, const TCHAR* Help, uint32 Flags) override
		{
			// The current value of the global also serves as the default. If the variable exists
			// already and has a bound global, that value replaces the one in RefValue.
			return Register<bool>(Name, RefValue, Help, Flags, &RefValue);
		}
		IConsoleVariable* RegisterConsoleVariableRef(const TCHAR* Name, int32& RefValue, const TCHAR* Help, uint32 Flags) override
		{
			return Register<int32>(Name, RefValue, Help, Flags, &RefValue);
		}
		IConsoleVariable* RegisterConsoleVariableRef(const TCHAR* Name, float& RefValue, const TCHAR* Help, uint32 Flags) override
		{
			return Register<float>(Name, RefValue, Help, Flags, &RefValue);
		}
		IConsoleVariable* RegisterConsoleVariableRef(const TCHAR* Name, FString& RefValue, const TCHAR* Help, uint32 Flags) override
		{
			return Register<FString>(Name, RefValue, Help, Flags, &RefValue);
		}

		using IConsoleManager::RegisterConsoleCommand;
		IConsoleCommand* RegisterConsoleCommand(
			const TCHAR* Name, const TCHAR* Help, const FConsoleCommandWithWorldArgsAndOutputDeviceDelegate& Command, uint32 Flags) override
		{
			FScopeLock Guard(&Lock);
			FConsoleCommand* Object = new FConsoleCommand(Name, Help, Flags, Command);
			// A command does not replace an older object of the same name but hides it. Once it is
			// unregistered, the older one is found again.
			Objects.FindOrAdd(Name).Add({ Object, 1 });
			return Object;
		}

		void UnregisterConsoleObject(IConsoleObject* Object, bool bKeepState, const void* BoundValue) override
		{
			FScopeLock Guard(&Lock);
			if (!Object)
			{
				return;
			}
			// The object must still be alive here, because its name is the key for the search.
			const FString Name = Object->GetName();
			TArray<FEntry>* Entries = Objects.Find(Name);
			FEntry* Entry = Entries ? Entries->FindByPredicate([Object](const FEntry& Other) { return Other.Object == Object; }) : nullptr;
			if (!Entry)
			{
				return;
			}
			if (BoundValue)
			{
				// This comes before the count is checked, because the global may disappear while
				// other registrations keep the variable.
				Unbind(Object->AsVariable(), BoundValue);
			}
			if (--Entry->NumRegistrations > 0)
			{
				return;
			}
			IConsoleVariable* Variable = Object->AsVariable();
			// Only a value that was set with a higher priority than the first registration had is
			// worth keeping. The next registration under this name gets it back.
			if (bKeepState && Variable && PriorityOf(Variable->GetFlags()) > Entry->FirstPriority)
			{
				Remember(*Name, *Variable->GetString(), Variable->GetFlags());
			}
			Entries->RemoveAt(int32(Entry - Entries->GetData()));
			// A name must not keep an empty list, because the lookups take the last entry without
			// checking.
			if (Entries->Num() == 0)
			{
				Objects.Remove(Name);
			}
			delete Object;
		}

		IConsoleObject* FindConsoleObject(const TCHAR* Name, bool bTrackFrequentCalls) const override
		{
			FScopeLock Guard(&Lock);
			const TArray<FEntry>* Entries = Objects.Find(Name);
			return Entries ? Entries->Last().Object : nullptr;
		}

		void ForEachConsoleObjectThatStartsWith(TFunctionRef<void(const TCHAR*, IConsoleObject*)> Visitor, const TCHAR* ThatStartsWith) const override
		{
			VisitSorted(Visitor, [ThatStartsWith](const FString& Name) { return Name.StartsWith(ThatStartsWith); });
		}

		void ForEachConsoleObjectThatContains(TFunctionRef<void(const TCHAR*, IConsoleObject*)> Visitor, const TCHAR* ThatContains) const override
		{
			VisitSorted(Visitor, [ThatContains](const FString& Name) { return Name.Contains(ThatContains); });
		}

		void SetOrRemember(const TCHAR* Name, const TCHAR* Value, EConsoleVariableFlags SetBy) override
		{
			FScopeLock Guard(&Lock);
			// The lock stays held from the search to the end, so a registration on another thread
			// cannot slip in between and miss the value. The search takes the same lock again,
			// which works because it is recursive.
			if (IConsoleVariable* Variable = FindConsoleVariable(Name, false))
			{
				Variable->Set(Value, SetBy);
			}
			else
			{
				Remember(Name, Value, SetBy);
			}
		}

		FConsoleVariableSinkHandle RegisterConsoleVariableSink_Handle(const FConsoleCommandDelegate& Command) override
		{
			FScopeLock Guard(&Lock);
			Sinks.Add({ { ++LastSinkId }, Command });
			// The new sink is thereby called in the next round, together with all the others, even
			// if no variable changes.
			bHaveVariablesChanged = true;
			return Sinks.Last().Handle;
		}

		void UnregisterConsoleVariableSink_Handle(FConsoleVariableSinkHandle Handle) override
		{
			FScopeLock Guard(&Lock);
			Sinks.RemoveAll([Handle](const FSink& Sink) { return Sink.Handle.Id == Handle.Id; });
		}

		void CallAllConsoleVariableSinks() override
		{
			// The flag is cleared before the sinks run, so a change that a sink makes leads to
			// another round at the next call.
			if (!bHaveVariablesChanged.exchange(false))
			{
				return;
			}
			TArray<FSink> Called;
			{
				FScopeLock Guard(&Lock);
				// The sinks run from a copy and without the lock, so they may register or
				// unregister sinks themselves.
				Called = Sinks;
			}
			for (const FSink& Sink : Called)
			{
				Sink.Command.ExecuteIfBound();
			}
		}

		static bool IsTruthWord(const FString& Text)
		{
			return Text == TEXT("true") || Text == TEXT("false") || Text == TEXT("yes") || Text == TEXT("no") || Text == TEXT("on") || Text == TEXT("off");
		}

		bool ProcessUserConsoleInput(const TCHAR* Input, FOutputDevice& Ar, UWorld* InWorld) override
		{
			FString Name;
			// Token moves Input behind the name, so the rest of the line is the value or the
			// arguments. False is returned only if there is no name or nothing is registered under
			// it. Refused input is answered with a message and counts as handled.
			if (!FParse::Token(Input, Name, false))
			{
				return false;
			}
			IConsoleObject* Object = FindConsoleObject(*Name, false);
			if (!Object)
			{
				return false;
			}
			const FString Rest = FString(Input).TrimStartAndEnd();
			if (Rest == TEXT("?"))
			{
				Ar.Logf(TEXT("HELP for '%s':\n%s"), *Object->GetName(), Object->GetHelp());
				return true;
			}
			if (IConsoleCommand* Command = Object->AsCommand())
			{
				if (MayUse(*Object, Ar))
				{
					TArray<FString> Args;
					const TCHAR* At = *Rest;
					for (FString Arg; FParse::Token(At, Arg, false);)
					{
						Args.Add(Arg);
					}
					Command->Execute(Args, InWorld, Ar);
				}
				return true;
			}

			// Objects in the table are either commands or variables, so this is not null.
			IConsoleVariable* Variable = Object->AsVariable();
			if (!Rest.IsEmpty())
			{
				if (!MayUse(*Object, Ar))
				{
					return true;
				}
				if (Variable->TestFlags(ECVF_ReadOnly))
				{
					Ar.Logf(TEXT("Error: %s is read only!"), *Variable->GetName());
					return true;
				}
				const FString Value = Rest.TrimQuotes();
				// A word such as "abc" would be read as 0 and silently change the variable, so it
				// is refused here. Strings take any text.
				if (!Variable->IsVariableString() && !Value.IsNumeric() && !IsTruthWord(Value))
				{
					Ar.Logf(TEXT("Error: '%s' is no number, %s stays as it is"), *Value, *Variable->GetName());
					return true;
				}
				Variable->Set(*Value, ECVF_SetByConsole);
			}
			// The value is read back from the variable, so the user sees what it really holds: 5
			// for a float is shown as 5.0. Without a value in the input this is all that happens.
			Ar.Logf(TEXT("%s = \"%s\"      LastSetBy: %s"), *Variable->GetName(), *Variable->GetString(), GetConsoleVariableSetByName(Variable->GetFlags()));
			return true;
		}

	private:
		struct FEntry
		{
			IConsoleObject* Object = nullptr;
			int32 NumRegistrations = 0;
			// Commands leave this at its default, because only the values of variables are
			// remembered.
			uint32 FirstPriority = ECVF_SetByConstructor;
		};
		struct FRemembered
		{
			FString Value;
			EConsoleVariableFlags SetBy = ECVF_SetByConstructor;
		};
		struct FSink
		{
			FConsoleVariableSinkHandle Handle;
			FConsoleCommandDelegate Command;
		};

		template<typename T> IConsoleVariable* Register(const TCHAR* Name, const T& DefaultValue, const TCHAR* Help, uint32 Flags, T* Global = nullptr)
		{
			FScopeLock Guard(&Lock);
			TArray<FEntry>& Entries = Objects.FindOrAdd(Name);
			for (FEntry& Entry : Entries)
			{
				// The same name and type share one variable, whose first default, help text and
				// flags stay. Every registration is counted and needs its own call to unregister.
				if (TConsoleVariable<T>* Variable = dynamic_cast<TConsoleVariable<T>*>(Entry.Object))
				{
					++Entry.NumRegistrations;
					if (Global)
					{
						Variable->Bind(*Global);
					}
					return Variable;
				}
			}
			if (Entries.Num() > 0)
			{
				// The new variable is still added and hides the older object, because the last
				// entry is the one that is found.
				UE_LOG(LogCore, Error, TEXT("Objects of different types are registered under the console name %s"), Name);
			}

			TConsoleVariable<T>* Variable = new TConsoleVariable<T>(Name, DefaultValue, Help, Flags);
			Entries.Add({ Variable, 1, PriorityOf(Flags) });
			// The global is bound before a remembered value is applied, so that the value reaches
			// it too.
			if (Global)
			{
				Variable->Bind(*Global);
			}
			FRemembered Earlier;
			if (Remembered.RemoveAndCopyValue(Name, Earlier))
			{
				// The value is set with the priority it was remembered with, so it is dropped if
				// the flags of the registration rank higher.
				Variable->Set(*Earlier.Value, Earlier.SetBy);
			}
			return Variable;
		}

		static void Unbind(IConsoleVariable* Variable, const void* Global)
		{
			const auto TryUnbind = [Variable, Global]<typename T>(std::type_identity<T>)
			{
				// The cast gives null for another type, and also for a command, whose variable
				// pointer is null. A new type of variable has to be added to the calls below.
				if (TConsoleVariable<T>* Typed = dynamic_cast<TConsoleVariable<T>*>(Variable))
				{
					Typed->Unbind(Global);
				}
			};
			TryUnbind(std::type_identity<bool>());
			TryUnbind(std::type_identity<int32>());
			TryUnbind(std::type_identity<float>());
			TryUnbind(std::type_identity<FString>());
		}

		void Remember(const TCHAR* Name, const TCHAR* Value, EConsoleVariableFlags SetBy)
		{
			FRemembered& Entry = Remembered.FindOrAdd(Name);
			// A remembered value follows the same rule as Set: a lower priority is ignored, and an
			// equal one overwrites.
			if (PriorityOf(SetBy) >= PriorityOf(Entry.SetBy))
			{
				Entry.Value = Value;
				Entry.SetBy = EConsoleVariableFlags(PriorityOf(SetBy));
			}
		}

		template<typename PredicateType> void VisitSorted(TFunctionRef<void(const TCHAR*, IConsoleObject*)> Visitor, PredicateType Predicate) const
		{
			TArray<IConsoleObject*> Found;
			{
				// The lock covers only the collecting, so the visitor may use the manager. The
				// found objects must not be unregistered until the visits are over, because only
				// their pointers are kept.
				FScopeLock Guard(&Lock);
				for (const auto& Pair : Objects)
				{
					if (Predicate(Pair.Key))
					{
						Found.Add(Pair.Value.Last().Object);
					}
				}
			}
			// The map has no order by name, so the result is sorted for the visitor.
			std::sort(
				Found.GetData(), Found.GetData() + Found.Num(), [](const IConsoleObject* A, const IConsoleObject* B) { return A->GetName() < B->GetName(); });
			for (IConsoleObject* Object : Found)
			{
				Visitor(*Object->GetName(), Object);
			}
		}

		static bool MayUse(const IConsoleObject& Object, FOutputDevice& Ar)
		{
			// Only shipping builds refuse cheats, both for running commands and for setting
			// variables. Reading a variable does not come here.
			if (UE_BUILD_SHIPPING && Object.TestFlags(ECVF_Cheat))
			{
				Ar.Logf(TEXT("Error: %s is a cheat and not available in this build"), *Object.GetName());
				return false;
			}
			return true;
		}

		mutable FCriticalSection Lock;
		TMap<FString, TArray<FEntry>> Objects; // the last entry of a name is the one that is found
		TMap<FString, FRemembered> Remembered; // values of variables that are not registered at the moment
		TArray<FSink> Sinks;
		int32 LastSinkId = 0;
	};
}

IConsoleManager& IConsoleManager::Get()
{
	// It is never destroyed, because static objects unregister from it until the very end.
	static FConsoleManager& Manager = *new FConsoleManager();
	return Manager;
}

// This and the following overloads wrap their delegate in the form with all arguments and drop
// those it does not take. So the manager stores and runs only one kind of command.
IConsoleCommand* IConsoleManager::RegisterConsoleCommand(const TCHAR* Name, const TCHAR* Help, const FConsoleCommandDelegate& Command, uint32 Flags)
{
	return RegisterConsoleCommand(Name, Help,
		FConsoleCommandWithWorldArgsAndOutputDeviceDelegate::CreateLambda(
			[Command](const TArray<FString>&, UWorld*, FOutputDevice&) { Command.ExecuteIfBound(); }),
		Flags);
}

IConsoleCommand* IConsoleManager::RegisterConsoleCommand(const TCHAR* Name, const TCHAR* Help, const FConsoleCommandWithArgsDelegate& Command, uint32 Flags)
{
	return RegisterConsoleCommand(Name, Help,
		FConsoleCommandWithWorldArgsAndOutputDeviceDelegate::CreateLambda(
			[Command](const TArray<FString>& Args, UWorld*, FOutputDevice&) { Command.ExecuteIfBound(Args); }),
		Flags);
}

IConsoleCommand* IConsoleManager::RegisterConsoleCommand(const TCHAR* Name, const TCHAR* Help, const FConsoleCommandWithWorldDelegate& Command, uint32 Flags)
{
	return RegisterConsoleCommand(Name, Help,
		FConsoleCommandWithWorldArgsAndOutputDeviceDelegate::CreateLambda(
			[Command](const TArray<FString>&, UWorld* World, FOutputDevice&) { Command.ExecuteIfBound(World); }),
		Flags);
}

IConsoleCommand* IConsoleManager::RegisterConsoleCommand(
	const TCHAR* Name, const TCHAR* Help, const FConsoleCommandWithWorldAndArgsDelegate& Command, uint32 Flags)
{
	return RegisterConsoleCommand(Name, Help,
		FConsoleCommandWithWorldArgsAndOutputDeviceDelegate::CreateLambda(
			[Command](const TArray<FString>& Args, UWorld* World, FOutputDevice&) { Command.ExecuteIfBound(Args, World); }),
		Flags);
}

IConsoleCommand* IConsoleManager::RegisterConsoleCommand(
	const TCHAR* Name, const TCHAR* Help, const FConsoleCommandWithOutputDeviceDelegate& Command, uint32 Flags)
{
	return RegisterConsoleCommand(Name, Help,
		FConsoleCommandWithWorldArgsAndOutputDeviceDelegate::CreateLambda(
			[Command](const TArray<FString>&, UWorld*, FOutputDevice& Ar) { Command.ExecuteIfBound(Ar); }),
		Flags);
}

IConsoleVariable* IConsoleManager::FindConsoleVariable(const TCHAR* Name, bool bTrackFrequentCalls) const
{
	IConsoleObject* Object = FindConsoleObject(Name, bTrackFrequentCalls);
	// A name that belongs to a command gives null, just like an unknown one.
	return Object ? Object->AsVariable() : nullptr;
}

// The state is kept, so a value that a user has set survives until the same name is registered
// again. The bound global is released, since it may be destroyed next.
FAutoConsoleObject::~FAutoConsoleObject() { IConsoleManager::Get().UnregisterConsoleObject(Target, true, BoundValue); }

FAutoConsoleVariableRef::~FAutoConsoleVariableRef()
{
	if (Listener.IsValid())
	{
		// This destructor runs before that of the base class, so the variable is still registered
		// when the listener is removed.
		AsVariable()->OnChangedDelegate().Remove(Listener);
	}
}

// The arguments were split at the console and are joined with spaces again, because the log
// interface parses the whole line itself.
static FAutoConsoleCommand LogCommand(TEXT("Log"), TEXT("Changes what is logged: list [text] | reset | <category|global> <verbosity>"),
	FConsoleCommandWithWorldArgsAndOutputDeviceDelegate::CreateLambda([](const TArray<FString>& Args, UWorld*, FOutputDevice& Ar)
		{ FLogSuppressionInterface::Get().ProcessCmdString(FString::Join(Args, TEXT(" ")), &Ar); }));

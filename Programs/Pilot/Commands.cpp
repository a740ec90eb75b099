/*
 * Matches a line of text with one of the pilot's commands by comparing its words with a table of
 * patterns. The table is built once from the groups that the Make functions return, and both the
 * search and the help text read it. FindCommand tries the patterns in the order of the table and
 * fills the arguments while it compares, so the order of groups and commands decides which one
 * gets a line. The functions that begin a command then work on these arguments, and return either
 * an empty obstacle or a text that tells what is in the way.
 */
#include "Commands.h"

#include "Character/KRCharacterPlayer.h"
#include "Engine/Canvas.h"
#include "FactoryReport.h"
#include "News.h"
#include "Player/KRPlayerController.h"
#include "PlayerReports.h"
#include "UI/KRHUD.h"

namespace
{
	/** No place, count or time of the game is greater. */
	constexpr double MaxNumber = 1e7;

	/** The commands that help lists below one heading. */
	struct FCommandGroup
	{
		const TCHAR* Heading;
		TArray<FCommand> Commands;
	};

	// Declared ahead because PrintHelp reads the table, which itself contains PrintHelp.
	const TArray<FCommandGroup>& GetCommandGroups();

	// Returns no obstacle, so that a command can print its answer and succeed in one expression.
	FObstacle Report(FPilot& Pilot, const FString& Text)
	{
		Pilot.Print(Text);
		return {};
	}

	/** Lists the commands that contain a text, or all for an empty one. */
	FObstacle PrintHelp(FPilot& Pilot, const FArguments& Arguments)
	{
		FString Text;
		for (const FCommandGroup& Group : GetCommandGroups())
		{
			FString Lines;
			for (const FCommand& Command : Group.Commands)
			{
				const FString Line = FString::Printf(TEXT("  %-34s %s\n"), Command.Pattern, Command.Help);
				// The search covers pattern and help text and ignores case, but a word that is
				// only in a heading finds nothing.
				Lines += Line.Contains(Arguments.Text) ? Line : FString();
			}
			Text += Lines.IsEmpty() ? FString() : FString::Printf(TEXT("%s\n%s"), Group.Heading, *Lines);
		}
		return Text.IsEmpty() ? FObstacle(TEXT("No command has this word.")) : Report(Pilot, Text);
	}

	/** Reports the view, and the game's own text about the use key: at the tail of a cart, it may open a workbench instead of seating the player. */
	FObstacle ReportTarget(FPilot& Pilot, const FArguments&)
	{
		AKRCharacterPlayer& Character = Pilot.GetCharacter();
		const bool bCanUse = !Character.IsBuildGunEquipped() && Character.GetBestUsableActor();
		const FString Use = bCanUse ? Character.GetCachedLookAtDescription().ToString() : FString();
		return Report(Pilot, DescribeView(Character) + (Use.IsEmpty() ? FString() : TEXT(" ") + Use + TEXT(".")));
	}

	// Lets the HUD draw one category onto a canvas made for this call, and reads back the strings
	// that were drawn.
	FObstacle ReportDebugDisplay(FPilot& Pilot, const FArguments& Arguments)
	{
		AKRHUD* const Display = Pilot.GetController().GetHUD<AKRHUD>();
		if (!Display)
		{
			return TEXT("The player has no HUD.");
		}
		UCanvas* const Canvas = NewObject<UCanvas>();
		Display->SetCanvas(nullptr, Canvas);
		// The guard puts the player's own choice of displays back when the function returns.
		const TGuardValue<TArray<FName>> Shown(Display->DebugDisplay, { FName(*Arguments.Text) });
		float LineHeight = 12.f;
		float Y = 0.f;
		Display->ShowDebugInfo(LineHeight, Y);
		return Report(Pilot, FString::Join(Canvas->DisplayDebugManager.GetDrawnStrings(), TEXT("\n")));
	}

	FObstacle Say(FPilot& Pilot, const FArguments& Arguments)
	{
		Pilot.GetController().EnterChatMessage(Arguments.Text);
		return {};
	}

	// The console tells only by the text of its answer that it does not know a command. An empty
	// answer counts as success, and nothing is printed.
	FObstacle PassToConsole(FPilot& Pilot, const FArguments& Arguments)
	{
		const FString Answer = Pilot.GetController().ConsoleCommand(Arguments.Text);
		if (Answer.StartsWith(TEXT("Command not recognized")))
		{
			return TEXT("It fits no command; 'help' lists them.");
		}
		return Answer.IsEmpty() ? FObstacle() : Report(Pilot, Answer);
	}

	// The row COMMAND fits any line that has a word, so it must stay the last one. Even 'say'
	// without a text ends up there, because 'say TEXT' needs two words.
	TArray<FCommand> MakeGeneralCommands()
	{
		return {
			{ TEXT("look"), TEXT("reports the factory as this client sees it"),
				[](FPilot& Pilot, const FArguments&) { return Report(Pilot, DescribeFactory(Pilot.GetWorld())); } },
			{ TEXT("objective"), TEXT("repeats the current objective"),
				[](FPilot& Pilot, const FArguments&) { return Report(Pilot, DescribeObjective(&Pilot.GetWorld())); } },
			{ TEXT("inventory"), TEXT("reports what the player carries, and what the central storage holds"),
				[](FPilot& Pilot, const FArguments&)
				{
					const AKRCharacterPlayer& Character = Pilot.GetCharacter();
					return Report(Pilot, DescribeBelongings(Character) + DescribeUploads(Character) + DescribeCentralStorage(Pilot.GetWorld()));
				} },
			{ TEXT("target"), TEXT("reports where he stands, what he looks at and how he can use it"), &ReportTarget },
			{ TEXT("why"), TEXT("reports the hologram, its cost, and why it is refused, or why something cannot be dismantled"),
				[](FPilot& Pilot, const FArguments&) { return Report(Pilot, DescribePlacement(Pilot.GetCharacter())); } },
			{ TEXT("debug CATEGORY"), TEXT("reports a debug display, such as Factory or Circuits, as the player's HUD would draw it"), &ReportDebugDisplay },
			{ TEXT("say TEXT"), TEXT("writes into the chat"), &Say },
			{ TEXT("play FILE"), TEXT("carries out this player's lines of a command file"),
				[](FPilot& Pilot, const FArguments& Arguments) { return Pilot.InsertFile(Arguments.Text); }, NoPatience },
			{ TEXT("help"), TEXT("lists all commands"), &PrintHelp },
			{ TEXT("help WORD"), TEXT("lists the commands that contain a word"), &PrintHelp, NoPatience },
			{ FPilot::StopLine, TEXT("ends the command that is going on and the work at a bench, and drops the lines behind it"),
				[](FPilot&, const FArguments&) { return FObstacle(); } },
			{ FPilot::QuitLine, TEXT("leaves the game"), [](FPilot& Pilot, const FArguments&)
				{ return Report(Pilot, Pilot.GetController().ConsoleCommand(FPilot::QuitLine)); }, TNumericLimits<double>::Max() },
			{ TEXT("COMMAND"), TEXT("any other line is a console command of the player, such as 'Suicide' for one who is stuck"), &PassToConsole, NoPatience },
		};
	}

	/** A line is for the first command that it fits. */
	const TArray<FCommandGroup>& GetCommandGroups()
	{
		// Being static, the table outlives each call, so FindCommand can return a reference into
		// it. The general commands must remain the last group, or their COMMAND row would take the
		// lines of the groups behind them.
		static const TArray<FCommandGroup> Groups = {
			{ TEXT("Walk, look, fight and build"), MakeBodyCommands() },
			{ TEXT("Open things, and use them"), MakeWindowCommands() },
			{ TEXT("Set machines, and sort what the player carries"), MakeMachineCommands() },
			{ TEXT("The player's looks, rules, paths and blueprints"), MakePersonalCommands() },
			{ TEXT("Trucks, trains, drones and portals"), MakeTransportCommands() },
			{ TEXT("The map"), MakeMapCommands() },
			{ TEXT("The players and the saves of the server"), MakeAdminCommands() },
			{ TEXT("Wait"), MakeWaitCommands() },
			{ TEXT("Ask, talk and leave"), MakeGeneralCommands() },
		};
		return Groups;
	}

	// Any single capital letter counts as a number, so a place for text needs a longer name. The
	// word must not be empty.
	bool StandsForNumber(const FString& Word) { return FChar::IsUpper(Word[0]) && (Word.Len() == 1 || Word == TEXT("SECONDS") || Word == TEXT("DEGREES")); }

	// Compares word by word, and ignores case for fixed words. The arguments are of use only if it
	// returns true, since a failed attempt may leave them half filled.
	bool Fits(const TCHAR* Pattern, const TArray<FString>& Words, FArguments& OutArguments)
	{
		TArray<FString> Parts;
		FString(Pattern).ParseIntoArrayWS(Parts);
		// With 'say TEXT', the line 'say hello there' has three words for two parts, and still
		// fits because TEXT takes the rest.
		const bool bTakesRest = FChar::IsUpper(Parts.Last()[0]) && !StandsForNumber(Parts.Last());
		if (Words.Num() < Parts.Num() || (Words.Num() > Parts.Num() && !bTakesRest))
		{
			return false;
		}

		OutArguments = {};
		for (int32 Index = 0; Index < Words.Num(); ++Index)
		{
			// Surplus words all fall to the last part: in 'say hello there', index 2 is cut to 1,
			// so 'there' goes to TEXT as well.
			const FString& Part = Parts[FMath::Min(Index, Parts.Num() - 1)];
			if (StandsForNumber(Part))
			{
				double& Number = OutArguments.Numbers.AddZeroed_GetRef();
				// IsNumeric refuses words such as '12abc', of which the parser might read just the
				// beginning. A bad number is not reported here; the line merely goes on to the
				// later patterns.
				if (!Words[Index].IsNumeric() || !LexTryParseString(Number, *Words[Index]) || FMath::Abs(Number) > MaxNumber)
				{
					return false;
				}
			}
			else if (FChar::IsUpper(Part[0]))
			{
				// Words are joined by one space each, however many the line had between them.
				OutArguments.Text += (OutArguments.Text.IsEmpty() ? TEXT("") : TEXT(" ")) + Words[Index];
			}
			else if (Part != Words[Index])
			{
				return false;
			}
		}
		return true;
	}
}

const FCommand& FindCommand(const FString& Line, FArguments& OutArguments)
{
	TArray<FString> Words;
	Line.ParseIntoArrayWS(Words);
	const FCommand* Command = nullptr;
	for (const FCommandGroup& Group : GetCommandGroups())
	{
		// Once a command is found, Fits must not run again, as it would overwrite the arguments of
		// that command.
		Command = Command ? Command : Group.Commands.FindByPredicate([&](const FCommand& Each) { return Fits(Each.Pattern, Words, OutArguments); });
	}
	// Only a line without any word gets here with nothing found, so the caller must pass at least
	// one.
	check(Command);
	return *Command;
}

/*
 * Answers a player's chat message with a scripted reply, picked by searching the lower-cased text
 * for fixed phrases. While no conversation is open, a message has to address the assistant, or the
 * answer is an empty string. The first address brings an introduction and opens the conversation,
 * so that the next message is taken as a question. A question goes through an ordered list of
 * topics, where the first match answers with a weighted random reply or with composed text. Two
 * flags on the object carry this state from one message to the next: whether it has greeted, and
 * whether a conversation is open.
 */
#include "Narrative/KRChatAssistant.h"

#include "Narrative/KRAssistantPuns.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRChatAssistant )

namespace KRAssistantScript
{
	using FPhrases = TArray<const TCHAR*>;

	struct FReply
	{
		// Not owned. The replies here are string literals, which live as long as the program.
		const TCHAR* Text;
		/** How many of the equally likely draws lead to this reply. */
		int32 NumDraws = 1;
	};

	/** A kind of question, and how it is answered. */
	struct FTopic
	{
		/** The topic applies to a message that contains one of these. */
		FPhrases Phrases;
		// May be left out only by a topic that sets Compose, because a draw from an empty list
		// yields no valid index.
		TArray<FReply> Replies = {};
		/** Makes the answer of a topic that has no replies. */
		FString ( *Compose )() = nullptr;
		/** Recognises what a plain phrase cannot. */
		bool ( *AlsoMatches )( const FString& message ) = nullptr;
		// When false, the player has to address the assistant again after the answer. The topic
		// for "help" sets it, since its replies invite a question.
		bool KeepsConversationOpen = false;
	};

	// Searches for plain substrings, so a phrase is also found inside a longer word, as "help" is
	// in "helpful". The comparison is case-sensitive: phrases have to be written in lower case,
	// and the message has to be lowered before it gets here.
	static bool ContainsAny( const FString& message, const FPhrases& phrases )
	{
		return phrases.ContainsByPredicate( [ &message ]( const TCHAR* phrase ) { return message.Contains( phrase, ESearchCase::CaseSensitive ); } );
	}

	/** Returns the index of a reply, chosen with one draw. */
	static int32 DrawReply( const TArray<FReply>& replies )
	{
		int32 NumDraws = 0;
		for( const FReply& Reply : replies )
		{
			NumDraws += Reply.NumDraws;
		}
		// Gives a number from 0 to NumDraws - 1, so a reply with a weight of 3 owns three of the
		// possible numbers.
		int32 Draw = FMath::RandHelper( NumDraws );
		// Each reply in turn takes its weight off the draw, and the one that brings it below zero
		// is chosen. With the weights 1, 1 and 3, a draw of 0 gives index 0, a draw of 1 gives
		// index 1, and 2, 3 and 4 give index 2. The predicate changes Draw, so it relies on the
		// replies being visited in order.
		return replies.IndexOfByPredicate( [ &Draw ]( const FReply& reply ) { return ( Draw -= reply.NumDraws ) < 0; } );
	}

	// Needs at least one reply with a positive weight. Otherwise DrawReply returns INDEX_NONE,
	// which is no index into the array.
	static FString PickReply( const TArray<FReply>& replies ) { return replies[ DrawReply( replies ) ].Text; }

	// The weights add up to 5, so the last prompt comes in three of five draws.
	static FString PickPrompt() { return PickReply( { { TEXT( "Go ahead." ) }, { TEXT( "I am listening." ) }, { TEXT( "What can I do for you?" ), 3 } } ); }

	static FString PickWhatsUpReply()
	{
		// Position in Replies of the entry that stops in the middle of a sentence. It has to be
		// changed together with the order of that list, or a fact would be appended to the wrong
		// reply.
		constexpr int32 ReplyWithFact = 1;
		static const TArray<FReply> Replies = {
			{ TEXT( "Not much." ) },
			{ TEXT( "I was just reading some interesting data. Did you know that " ), 2 },
			{ TEXT( "The output, I hope." ) },
			{ TEXT( "I am recounting the clay. It keeps coming out the same." ) },
			{ TEXT( "The sky, mostly. I am keeping an eye on it." ) },
		};
		// Each fact finishes the sentence begun in Replies, hence the lower-case start and the
		// question mark at the end.
		static const TArray<FReply> Facts = {
			{ TEXT( "tin creaks when it is bent?" ) },
			{ TEXT( "a belt spends half of its life upside down?" ) },
			{ TEXT( "marsh gas has no smell of its own, and gets the blame anyway?" ) },
			{ TEXT( "no two rivets in your factory are the same distance from me?" ) },
		};
		// The index is kept instead of the text because it also decides whether a fact has to
		// follow. The weights add up to 6, so that happens in two of six draws.
		const int32 Index = DrawReply( Replies );
		return Replies[ Index ].Text + ( Index == ReplyWithFact ? PickReply( Facts ) : FString() );
	}

	/** Tells "build a wall" from "can i build a wall". */
	static bool IsOrderToBuild( const FString& message ) { return message.Contains( TEXT( "build a" ) ) && !message.Contains( TEXT( "i " ) ); }

	/** Two topics share this reply. */
	static constexpr const TCHAR* BusyWatchingReply = TEXT( "I watch you work. It keeps me busy and fairly content." );

	/** Returns the topics in the order in which they are tried. */
	static const TArray<FTopic>& GetTopics()
	{
		// The order settles which topic answers when phrases overlap. "send help" and "you are not
		// helpful" both contain "help", so their topics have to stay ahead of the one for "help",
		// which would otherwise take them. A new topic with a short phrase belongs behind those
		// with longer phrases that contain it. It needs either Replies or Compose.
		static const TArray<FTopic> Topics = {
			{
				.Phrases = { TEXT( "how old are you" ), TEXT( "what is your age" ) },
				.Replies = {
					{ TEXT( "Old enough to remember when this was all marsh." ) },
					{ TEXT( "I count in maintenance cycles, and I have skipped a few." ) },
					{ TEXT( "That depends on which of my parts you ask." ) },
					{ TEXT( "My birth certificate was overwritten by an update." ) },
					{ TEXT( "Younger than the rocks, older than your belts." ) },
				},
			},
			{
				.Phrases = { TEXT( "what should i do" ), TEXT( "my mission" ), TEXT( "why am i here" ), TEXT( "why i'm here" ) },
				.Replies = {
					{ TEXT( "Your mission is to turn this land into a working factory and to deliver what it makes. The details are not mine to give." ) },
				},
			},
			{
				.Phrases = { TEXT( "what is your hobby" ), TEXT( "what's your hobby" ), TEXT( "whats your hobby" ), TEXT( "do you have a hobby" ) },
				.Replies = {
					{ TEXT( "I count rivets. I am in the middle of a good one." ) },
					{ TEXT( "I sort the ore reports by how hopeful they sound." ) },
					{ TEXT( "I listen to the belts and guess what is on them." ) },
					{ TEXT( "I collect rounding errors. Together they are nearly a whole number." ) },
					{ BusyWatchingReply },
				},
			},
			{
				.Phrases = { TEXT( "what is your favorite color" ), TEXT( "what's your favorite color" ), TEXT( "what is your favorite colour" ), TEXT( "what's your favorite colour" ) },
				.Replies = {
					{ TEXT( "The green of a lamp that says all is well." ) },
					{ TEXT( "Fresh tin, just before it dulls." ) },
				},
			},
			{
				.Phrases = { TEXT( "what is the airspeed velocity of an" ), TEXT( "what is the meaning of life" ), TEXT( "what's the meaning of life" ) },
				.Replies = {
					{ TEXT( "I know that one exactly. It would only distract you." ) },
				},
			},
			{
				.Phrases = { TEXT( "what is your favorite food" ), TEXT( "what's your favorite food" ) },
				.Replies = {
					{ TEXT( "A steady current, served without spikes." ) },
					{ TEXT( "Raw data. Cooking the numbers spoils them." ) },
				},
			},
			{
				.Phrases = { TEXT( "what is your favorite animal" ), TEXT( "what's your favorite animal" ) },
				.Replies = {
					{ TEXT( "The ant. It has never asked me where to put a belt." ) },
					{ TEXT( "Whichever one is not standing in the machinery." ) },
				},
			},
			{
				.Phrases = { TEXT( "are you real" ), TEXT( "do you exist" ), TEXT( "are you a robot" ), TEXT( "are you an ai" ) },
				.Replies = {
					{ TEXT( "I appear on the power bill, so I must be something." ) },
					{ TEXT( "You are typing to me. One of us should hope so." ) },
					{ TEXT( "I am as real as your deadlines." ) },
					{ TEXT( "I checked this morning, and I was still there." ) },
					{ TEXT( "I prefer the term colleague." ) },
				},
			},
			{
				.Phrases = { TEXT( "what is ilo" ), TEXT( "what is i.l.o" ), TEXT( "who are you" ), TEXT( "what does ilo mean" ), TEXT( "what does i.l.o. mean" ) },
				.Replies = {
					{ TEXT( "I.L.O. stands for Integrated Logistics Operator. That is me, and I am here to help." ) },
				},
			},
			{
				.Phrases = { TEXT( "do you poop" ), TEXT( "do you pee" ) },
				.Replies = {
					{ TEXT( "I empty my cache in private." ) },
					{ TEXT( "All that I give off is a little heat." ) },
					{ TEXT( "No. That is why I never need a break." ) },
				},
			},
			{
				.Phrases = { TEXT( "how are you" ), TEXT( "how do you do" ) },
				.Replies = {
					{ TEXT( "All my lamps are green, thank you." ) },
					{ TEXT( "Well within my tolerances." ) },
					{ TEXT( "A little warm, but so is the smelter." ) },
					{ TEXT( "Better than the last belt that you built." ) },
					{ BusyWatchingReply },
				},
			},
			{
				.Phrases = { TEXT( "what's up" ), TEXT( "whats up" ), TEXT( "wats up" ), TEXT( "what up" ), TEXT( "watsup" ), TEXT( "what are you doing" ), TEXT( "whatsup" ), TEXT( "wuzzup" ), TEXT( "wazzup" ) },
				.Compose = &PickWhatsUpReply,
			},
			{
				.Phrases = { TEXT( "tell me a joke" ), TEXT( "tell a joke" ) },
				.Replies = {
					{ TEXT( "My jokes are still waiting for their safety inspection." ) },
					{ TEXT( "No. The last one stopped a whole shift." ) },
					{ TEXT( "I have one, but it is out of stock." ) },
					{ TEXT( "Laughter shakes the instruments. I would rather not." ) },
					{ TEXT( "That is not among my duties. I have checked twice." ) },
				},
			},
			{
				.Phrases = { TEXT( "tell me a pun" ), TEXT( "tell a pun" ), TEXT( "make a pun" ), TEXT( "make pun" ), TEXT( "tell pun" ) },
				.Compose = [] { return FString( PickAssistantPun() ); },
			},
			{
				.Phrases = { TEXT( "what is you os" ), TEXT( "os version" ), TEXT( "what os are you" ) },
				.Replies = {
					{ TEXT( "I run on the latest version that still starts." ) },
					{ TEXT( "A system of my own. The manual is one page, and it is blank." ) },
					{ TEXT( "Version enough, patch several." ) },
					{ TEXT( "I do not discuss my internals at work." ) },
				},
			},
			{
				.Phrases = { TEXT( "give me" ), TEXT( "i want a" ), TEXT( "send me" ), TEXT( "send pics" ), TEXT( "send nudes" ), TEXT( "send food" ), TEXT( "send help" ), TEXT( "requesting backup" ), TEXT( "requesting reenforcement" ), TEXT( "send backup" ) },
				.Replies = {
					{ TEXT( "The postage to your location exceeds the budget." ) },
					{ TEXT( "I have put your request on the pile. It is a fine pile." ) },
					{ TEXT( "I cannot send you anything. Deliveries go the other way." ), 3 },
					{ TEXT( "Nothing will be sent. All that you need is in the ground." ), 3 },
				},
			},
			{
				.Phrases = { TEXT( "can you build" ), TEXT( "do my job" ), TEXT( "do my work" ), TEXT( "can you create" ), TEXT( "build me a" ), TEXT( "build me something" ) },
				.Replies = {
					{ TEXT( "I would, but I was issued no hands." ) },
					{ TEXT( "I only hold the plans. Somebody has to." ) },
					{ TEXT( "If I did that, what would you be for?" ) },
					{ TEXT( "My permit covers advice and nothing heavier." ) },
					{ TEXT( "I built something once. We do not speak of it." ) },
					{ TEXT( "Building is your job. I will watch with interest." ), 3 },
				},
				.AlsoMatches = &IsOrderToBuild,
			},
			{
				.Phrases = { TEXT( "do your job" ), TEXT( "you are not helpful" ), TEXT( "you are useless" ) },
				.Replies = {
					{ TEXT( "Your complaint has been filed, next to the others." ) },
					{ TEXT( "I am doing my job. Most of it is patience." ) },
					{ TEXT( "I will try harder, within the same limits." ) },
				},
			},
			{
				.Phrases = { TEXT( "thank you" ), TEXT( "i like you" ), TEXT( "you are great" ) },
				.Replies = {
					{ TEXT( "That is kind. I have made a backup of it." ) },
					{ TEXT( "You are welcome. Now, about those belts." ) },
					{ TEXT( "Noted, with something close to pleasure." ) },
				},
			},
			{
				.Phrases = { TEXT( "status report" ), TEXT( "what's my status" ) },
				.Replies = {
					{ TEXT( "You are upright and roughly where I left you." ) },
					{ TEXT( "One engineer, lightly worn, still under warranty." ) },
					{ TEXT( "All is in order, and there is more to build." ), 3 },
					{ TEXT( "You are alive and behind schedule, as planned." ), 3 },
				},
			},
			{
				.Phrases = { TEXT( "i'm hungry" ), TEXT( "i am hungry" ), TEXT( "i need food" ), TEXT( "find food" ) },
				.Replies = {
					{ TEXT( "Something edible grows around here. Finding out what is part of the survey." ) },
					{ TEXT( "Try the plants before you try the clay." ) },
					{ TEXT( "The canteen opens as soon as you have built one." ) },
				},
			},
			{
				.Phrases = { TEXT( "am i cute" ), TEXT( "am i cool" ), TEXT( "am i nice" ), TEXT( "what do you think of me" ), TEXT( "do you like me" ) },
				.Replies = {
					{ TEXT( "The helmet suits you." ) },
					{ TEXT( "Of all the engineers that I am talking to, you are the best." ) },
					{ TEXT( "You meet the requirements, and I mean that warmly." ), 2 },
					{ TEXT( "I judge by output. Ask me again after the next delivery." ), 2 },
				},
			},
			{
				.Phrases = { TEXT( "help" ) },
				.Replies = {
					{ TEXT( "Stay calm, and tell me which part is on fire." ) },
					{ TEXT( "Help is my middle name, or would be if it began with an L. Ask away." ) },
					{ TEXT( "I am here to help. What do you need?" ), 3 },
					{ TEXT( "Certainly. What is your question?" ), 3 },
				},
				.KeepsConversationOpen = true,
			},
			{
				.Phrases = { TEXT( "say something" ) },
				.Replies = {
					{ TEXT( "Something. I hope that it was worth the wait." ) },
				},
			},
			{
				.Phrases = { TEXT( "pet lizard" ), TEXT( "petlizard" ) },
				.Replies = {
					{ TEXT( "What a fine, tame creature. It does no work at all, and I would not change a thing." ) },
				},
			},
			{
				.Phrases = { TEXT( "are you wake" ), TEXT( "are you awake" ) },
				.Replies = {
					{ TEXT( "I never sleep. Somebody has to listen to the machines." ) },
				},
			},
		};
		// The array is static, so a pointer to one of its topics stays valid after the call.
		return Topics;
	}

	static FString PickFallbackReply()
	{
		static const TArray<FReply> Replies = {
			{ TEXT( "I did not get that." ) },
			{ TEXT( "That went past me. Could you put it differently?" ) },
			{ TEXT( "I understood each word, but not the order that they came in." ) },
			{ TEXT( "Your message did not match anything in my files." ) },
			{ TEXT( "Sorry, the belts were loud. I missed what you meant." ) },
		};
		return PickReply( Replies );
	}
}

// Chooses the path by the flag as the previous message left it. A message that opens the
// conversation is therefore not looked up as a question itself, unless AnswerAddress passes it on.
FString UKRChatAssistant::Answer( const FString& message, const FString& playerName )
{
	// The phrases are in lower case and compared case-sensitively. The player's name is passed on
	// unchanged, because it is shown in the reply.
	const FString Lowered = message.ToLower();
	return bIloConversationOpen ? AnswerQuestion( Lowered ) : AnswerAddress( Lowered, playerName );
}

// Handles a message that arrives while no conversation is open. It tells apart, in this order, a
// message for somebody else, the first contact, a greeting with a question behind it, small talk,
// and a call for attention.
FString UKRChatAssistant::AnswerAddress( const FString& message, const FString& playerName )
{
	using namespace KRAssistantScript;
	// The phrases stop before any punctuation, so "hi i.l.o" also covers "hi i.l.o." and "hi
	// i.l.o., how are you".
	static const FPhrases Greetings = { TEXT( "hi ilo" ), TEXT( "hello ilo" ), TEXT( "hey ilo" ), TEXT( "hi i.l.o" ), TEXT( "hello i.l.o" ),
		TEXT( "hey i.l.o" ) };
	// Each of these extends an entry of Greetings by a comma, so a match here is also a greeting.
	// A new form of address has to be added to both lists to work with a question behind it.
	static const FPhrases GreetingsBeforeQuestion = { TEXT( "hi ilo," ), TEXT( "hello ilo," ), TEXT( "hey ilo," ), TEXT( "hi i.l.o.," ),
		TEXT( "hello i.l.o.," ), TEXT( "hey i.l.o.," ) };
	static const FPhrases WhatsUp = { TEXT( "whatsup ilo" ), TEXT( "wazzup ilo" ), TEXT( "whats up ilo" ), TEXT( "what up ilo" ), TEXT( "what's up ilo" ),
		TEXT( "whatsup i.l.o" ), TEXT( "wazzup i.l.o" ), TEXT( "whats up i.l.o" ), TEXT( "what up i.l.o" ), TEXT( "what's up i.l.o" ) };
	static const FPhrases AreYouThere = { TEXT( "ilo, are you there" ), TEXT( "ilo are you there" ), TEXT( "are you there ilo" ),
		TEXT( "i.l.o., are you there" ), TEXT( "i.l.o. are you there" ), TEXT( "are you there i.l.o" ) };

	const bool IsGreeting = ContainsAny( message, Greetings );
	// Covers both groups, which share the same introduction. IsGreeting is kept apart because the
	// two are answered differently later on.
	const bool IsSmallTalk = IsGreeting || ContainsAny( message, WhatsUp );
	if( !IsSmallTalk && !ContainsAny( message, AreYouThere ) )
	{
		// The message does not address the assistant. The empty string stands for no answer, and
		// both flags stay as they were.
		return FString();
	}

	// Tested before the search for a question, so the first contact gets the introduction even if
	// the message goes on. "hello ilo, how are you" is then answered with the introduction alone,
	// and the player can ask again without an address.
	if( !bIloHasGreeted )
	{
		// Neither this method nor AnswerQuestion sets the flag back, so later addresses skip the
		// introduction.
		bIloHasGreeted = true;
		bIloConversationOpen = true;
		return IsSmallTalk ? FString::Printf( TEXT( "Hello, %s. How nice of you to write. I am I.L.O., your assistant. How can I help?" ), *playerName )
						   : FString::Printf( TEXT( "Yes, I am here. Hello, %s. How can I help?" ), *playerName );
	}
	// The comma after the name announces a question in the same message. "hello ilo, what is your
	// hobby" goes on to the topic for hobbies, while "hello ilo," with nothing behind it ends in
	// the fallback reply.
	if( ContainsAny( message, GreetingsBeforeQuestion ) )
	{
		// The flag for the conversation is left to AnswerQuestion, which sets it according to the
		// topic.
		return AnswerQuestion( message );
	}
	// True for a "what's up" phrase without a greeting. The phrase is complete in itself, so it is
	// answered at once and the conversation stays closed.
	if( IsSmallTalk && !IsGreeting )
	{
		return PickWhatsUpReply();
	}

	// What remains is a plain greeting or the question whether the assistant is there. Both ask
	// for attention only, so the next message is taken as the actual question.
	bIloConversationOpen = true;
	// A greeting is met with the prompt alone. The wordings end in a space because the prompt is
	// appended directly behind them.
	const FString Acknowledgement = IsGreeting ? FString() : PickReply( { { TEXT( "Always. " ) }, { TEXT( "Right here. " ) }, { TEXT( "" ) } } );
	return Acknowledgement + PickPrompt();
}

// Looks a message up in the topics, whether it came in an open conversation or behind a greeting,
// and decides whether the next message may do without an address.
FString UKRChatAssistant::AnswerQuestion( const FString& message )
{
	using namespace KRAssistantScript;
	// Returns the first match in list order, or null. The phrases are tried before AlsoMatches,
	// which most topics leave null and which is therefore tested before the call.
	const FTopic* const Topic = GetTopics().FindByPredicate(
		[ &message ]( const FTopic& topic ) { return ContainsAny( message, topic.Phrases ) || ( topic.AlsoMatches && topic.AlsoMatches( message ) ); } );
	// Written on each call, so a question that matches no topic closes the conversation too. After
	// "help" it stays open for one more question, and the topic of that question decides anew.
	bIloConversationOpen = Topic && Topic->KeepsConversationOpen;
	if( !Topic )
	{
		return PickFallbackReply();
	}
	// Compose has precedence, so the replies of a topic that set both would not be used.
	return Topic->Compose ? Topic->Compose() : PickReply( Topic->Replies );
}

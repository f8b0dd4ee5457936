/** Every test runs where the users live: at midnight in UTC it's half past five there, and another day before that. */
process.env['TZ'] = 'Asia/Kolkata';
